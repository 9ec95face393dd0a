import type { ReactNode } from "react";
import { brandLook } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Walker } from "../kit/Walker.tsx";
import styles from "./Connect.module.css";

interface FrameProps {
  busy?: boolean;
  /** At the foot of the window. */
  note?: ReactNode;
  children: ReactNode;
}

/** One step of joining: the mark, the name and what there is to do. */
export const Frame = ({ busy = false, note, children }: FrameProps) => (
  <main className={styles.ground}>
    <div className={styles.strip} data-drag />
    <div className={styles.middle}>
      <div className={styles.mark}>
        {busy ? <Walker size={48} label="正在连接" /> : <Avatar look={brandLook} size={64} />}
      </div>
      <h1 className={styles.name}>Halvex Bot</h1>
      {children}
    </div>
    <p className={styles.note}>{note}</p>
  </main>
);
