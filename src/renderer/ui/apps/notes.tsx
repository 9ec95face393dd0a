import { useState } from "react";
import styles from "./Detail.module.css";

/** What an app's page said last: of an account that was there, or of connecting one. */
export function useNotes() {
  const [said, setSaid] = useState({ ofAccounts: false, text: "", wrong: false });
  const note = (ofAccounts: boolean) => (said.ofAccounts === ofAccounts ? said : undefined);
  const say = (ofAccounts: boolean) => (text: string, wrong: boolean) => setSaid({ ofAccounts, text, wrong });
  return {
    note: note(false),
    setNote: say(false),
    ofAccounts: { note: note(true), onNote: say(true) },
  };
}

/** What came of the last thing that the person did, and whether it failed. */
export const Said = ({ note }: { note?: { text: string; wrong: boolean } }) =>
  note?.text && (
    <p className={styles.note} data-tone={note.wrong ? "error" : undefined} role="status">
      {note.text}
    </p>
  );
