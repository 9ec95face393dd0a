import { fallbackStarters } from "../../../src/renderer/app/model/profile.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** What somebody could begin with who has not written here yet. */
export function Starters({ chat, onPick }: { chat: string; onPick(text: string): void }) {
  const [own] = useStore(({ profiles }) => profiles[chat]?.starters);
  return (
    <div className={styles.starters}>
      {(own?.length ? own : fallbackStarters).map((text) => (
        <button key={text} type="button" onClick={() => onPick(text)}>
          {text}
        </button>
      ))}
    </div>
  );
}
