import { fallbackStarters } from "../../../src/renderer/app/model/profile.ts";
import { useSettled } from "../../../src/renderer/ui/cards/settled.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** What somebody could begin with who has not written here yet. */
export function Starters({ chat, onPick }: { chat: string; onPick(text: string): void }) {
  const [own] = useStore(({ profiles }) => profiles[chat]?.starters);
  // Its own take the place of the usual ones under the thumb.
  const settled = useSettled(own);
  return (
    <div className={styles.starters}>
      {(own?.length ? own : fallbackStarters).map((text) => (
        <button key={text} type="button" onClick={() => settled && onPick(text)}>
          {text}
        </button>
      ))}
    </div>
  );
}
