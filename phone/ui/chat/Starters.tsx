import { fallbackStarters } from "../../../src/renderer/app/model/profile.ts";
import { noteMove, useRowSettled } from "../../../src/renderer/ui/cards/settled.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** What somebody could begin with who has not written here yet. */
export function Starters({ chat, onPick }: { chat: string; onPick(text: string): void }) {
  const [own] = useStore(({ profiles }) => profiles[chat]?.starters);
  // Its own take the place of the usual ones under the thumb.
  const settled = useRowSettled(own);
  const press = (chip: HTMLElement, text: string) => {
    const { left, right } = chip.getBoundingClientRect();
    // The row scrolls sideways: nobody has read what lies beyond its edge.
    if (left < 0 || right > innerWidth) {
      chip.scrollIntoView({ inline: "center", behavior: "smooth" });
      noteMove();
    } else if (settled) onPick(text);
  };
  return (
    <div className={styles.starters}>
      {(own?.length ? own : fallbackStarters).map((text) => (
        <button key={text} type="button" onClick={({ currentTarget }) => press(currentTarget, text)}>
          {text}
        </button>
      ))}
    </div>
  );
}
