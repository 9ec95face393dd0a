import type { ReactNode } from "react";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { useBot } from "../../../src/renderer/ui/kit/page.ts";
import { nameColor } from "../../../src/renderer/ui/message/Speaker.tsx";
import styles from "./Line.module.css";

/** What a member of a room said, with their face and name. */
export function Spoken({
  speaker = "",
  busy,
  children,
}: {
  speaker?: string;
  busy?: boolean;
  children: ReactNode;
}) {
  const who = useBot(speaker);
  if (!who) return children;
  return (
    <div className={styles.spoken}>
      <Avatar look={who.look} size={26} busy={busy} />
      <div className={styles.words}>
        <span style={{ color: nameColor(who.look.color) }}>
          <span className={styles.name}>{who.name}</span>
        </span>
        {children}
      </div>
    </div>
  );
}
