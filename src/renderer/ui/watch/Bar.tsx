import { type KeyboardEvent, type Ref, useState } from "react";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { composing } from "../kit/keys.ts";
import type { PageKey } from "./elements.ts";
import type { WatchSession } from "./session.ts";
import styles from "./Watch.module.css";

/** Types into the Bot's page. Escape is the dialog's to hand over: see `ref`. */
export function Bar({ session, ref }: { session: WatchSession; ref: Ref<HTMLInputElement> }) {
  const [draft, setDraft] = useState("");

  /** What was written goes first. */
  const enter = async (key?: PageKey) => {
    setDraft("");
    await session.type(draft);
    if (key) await session.press(key);
  };

  const press = (event: KeyboardEvent) => {
    if (composing(event) || event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
    if (event.key === "Enter" || event.key === "Tab") void enter(event.key);
    else if (event.key === "Backspace" && !draft) void session.press("Backspace");
    else return;
    event.preventDefault();
  };

  return (
    <div className={styles.bar}>
      <Field
        ref={ref}
        autoFocus
        value={draft}
        placeholder="在页面上输入，回车提交"
        aria-label="在页面上输入"
        onChange={({ target }) => setDraft(target.value)}
        onKeyDown={press}
      />
      <Button disabled={!draft} onClick={() => void enter()}>
        只填入
      </Button>
      <Button tone="bare" onClick={() => void session.press("Tab")}>
        Tab
      </Button>
      <Button tone="bare" onClick={() => void session.press("Backspace")}>
        退格
      </Button>
      <Button tone="bare" onClick={() => void session.press("Escape")}>
        Esc
      </Button>
    </div>
  );
}
