import { Avatar } from "../kit/Avatar.tsx";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Making.module.css";
import { type Role, roles } from "./roles.ts";

/** What a new Bot may begin with: nothing, or a job. */
export const PickRole = ({ onPick }: { onPick(role?: Role): void }) => (
  <>
    <button type="button" className={styles.role} onClick={() => onPick()}>
      <span className={styles.plus}>
        <Icon name="plus" size={18} />
      </span>
      <span className={styles.words}>
        <b>空白 Bot</b>
        <span className={styles.line}>自己起名字，聊天里告诉它负责什么</span>
      </span>
    </button>
    <h2>从模板开始</h2>
    <div className={styles.roles}>
      {roles.map((role) => (
        <button key={role.id} type="button" className={styles.role} onClick={() => onPick(role)}>
          <Avatar look={role.look} size={30} />
          <span className={styles.words}>
            <b>{role.name}</b>
            <span className={styles.line}>{role.line}</span>
          </span>
        </button>
      ))}
    </div>
  </>
);
