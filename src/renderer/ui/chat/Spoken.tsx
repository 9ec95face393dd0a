import { createContext, type ReactNode, use } from "react";
import type { Roster } from "../../app/model/bots.ts";
import { nameColor, SpeakerFace } from "../message/Speaker.tsx";
import type { Row } from "./rows.ts";
import styles from "./Spoken.module.css";
import { useView } from "./view.ts";

interface Company {
  bots: Roster;
  /** The person may not change Bots. */
  member: boolean;
}

/** In a chat with one Bot. */
export const nobody: Company = { bots: new Map(), member: false };

/** Who may have said something in the chat. */
export const InCompany = createContext(nobody);

interface SpokenProps {
  row: Pick<Row, "starts" | "ends">;
  speaker?: string;
  children: ReactNode;
}

/** What a member of a room said, with the name where they begin and the face where they end. */
export function Spoken({ row: { starts, ends }, speaker, children }: SpokenProps) {
  const { solo, onPanel, openChat } = useView();
  const { bots, member } = use(InCompany);
  const who = speaker === undefined ? undefined : bots.get(speaker);
  if (!who) return children;
  const open = () => openChat(who.id);
  const profile = () => {
    open();
    onPanel({ kind: "profile", id: who.id });
  };
  return (
    <div className={styles.spoken}>
      <div className={styles.face}>
        {ends && <SpeakerFace who={who} onOpen={open} onProfile={member || solo ? undefined : profile} />}
      </div>
      <div className={styles.words}>
        {starts && (
          <button
            type="button"
            className={styles.name}
            style={{ color: nameColor(who.look.color) }}
            aria-label={`打开 ${who.name} 的聊天`}
            onClick={open}
          >
            <span>{who.name}</span>
          </button>
        )}
        {children}
      </div>
    </div>
  );
}
