import type { KeyboardEvent, MouseEvent, Ref } from "react";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { composing } from "../kit/keyboard.ts";
import { whenWritten } from "../kit/pauses.ts";
import type { PageKey } from "./elements.ts";
import type { WatchSession } from "./session.ts";
import { useWatched } from "./useSession.ts";
import styles from "./Watch.module.css";

interface BarProps {
  session: WatchSession;
  ref: Ref<HTMLInputElement>;
}

/** The buttons leave the focus, and a phone's keys, to the field. */
const keepTyping = (event: MouseEvent) => {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
};

/** Types into the Bot's page. Escape is the dialog's to hand over: see `ref`. */
export function Bar({ session, ref }: BarProps) {
  const hidden = useWatched(session, "hidden");

  const draft = useWatched(session, "draft");
  const phase = useWatched(session, "phase");
  const control = useWatched(session, "control");
  /** Where the picture stands still nobody sees what a key does. */
  const steers = phase === "live" && control === "mine";

  const press = (event: KeyboardEvent) => {
    if (composing(event) || event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
    if (event.key === "Enter" || event.key === "Tab") void session.press(event.key);
    else if (event.key === "Backspace" && !draft) steers && void session.press("Backspace");
    else return;
    event.preventDefault();
  };

  /** The focus stays in the field, where an input method may be in the middle of a word. */
  const byHand = (key: PageKey) => () => whenWritten(() => void session.press(key));

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: does nothing by itself
    <div className={styles.bar} onMouseDown={keepTyping} data-unsaved={draft !== "" || undefined}>
      <Field
        ref={ref}
        autoFocus
        // A password field would take no Chinese, and the next field on the page may want some.
        data-hidden={hidden || undefined}
        value={draft}
        placeholder="在页面上输入，回车提交"
        aria-label="在页面上输入"
        onChange={({ target }) => session.write(target.value)}
        onKeyDown={press}
      />
      <Button disabled={!draft || !steers} onClick={() => whenWritten(() => void session.enter())}>
        只填入
      </Button>
      <Button tone="bare" disabled={!steers} onClick={byHand("Tab")}>
        Tab
      </Button>
      <Button tone="bare" disabled={!steers} onClick={byHand("Backspace")}>
        退格
      </Button>
      <Button tone="bare" disabled={!steers} onClick={byHand("Escape")}>
        Esc
      </Button>
    </div>
  );
}
