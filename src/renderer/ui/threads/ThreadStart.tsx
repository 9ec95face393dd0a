import { use, useEffect, useState } from "react";
import { string } from "../../../shared/read.ts";
import { plain } from "../../app/model/text.ts";
import { useStore } from "../../app/store/store.ts";
import { useMessageKeys } from "../editor/message-keys.ts";
import { useActing } from "../kit/acting.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { TextArea } from "../kit/Field.tsx";
import { useReady } from "../kit/page.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { goOn, goOnAt, useWords, WordsOf } from "../kit/words.ts";
import { filesRefused, useFilesRefused } from "./files-refused.ts";
import styles from "./ThreadStart.module.css";

interface ThreadStartProps {
  bot: string;
  /** The message that the thread is about. */
  source: { id: string; text: string };
  onClose(): void;
}

/** Opens a thread under a message. */
export function ThreadStart({ bot, source, onClose }: ThreadStartProps) {
  const [{ name, sendOnMod }, store] = useStore(({ bots, prefs }) => ({
    name: bots.find(({ id }) => id === bot)?.name ?? "Bot",
    sendOnMod: prefs.sendOnMod,
  }));
  const place = use(WordsOf);
  const [text, write] = useWords("answer", "", string);
  const { refused, hear } = useFilesRefused();
  const { busy, problem, note, act, tell } = useActing();
  const ready = useReady();
  const [opening] = useState(() => ({ id: crypto.randomUUID(), off: new AbortController() }));
  const open = () => store.replyInThread(bot, source, text, { id: opening.id, signal: opening.off.signal });
  const goOnThere = (thread?: string) => {
    if (thread === undefined) return;
    goOnAt(`${thread} answer`, `${place} answer`, text);
    onClose();
  };
  const start = () => text.trim() !== "" && void act("open", open, goOnThere, "没开成");
  const keys = useMessageKeys({ sendOnMod, onSend: start, tell: text.trim() === "" ? undefined : tell });
  useEffect(() => () => opening.off.abort(), [opening]);
  return (
    <Sheet label="在线程里回复" onClose={onClose}>
      <SheetFrame width={480} className={styles.sheet} data-sends {...hear}>
        <header>
          <h1>在线程里回复</h1>
          <IconButton name="close" label="关闭" onClick={onClose} />
        </header>
        <p className={styles.about}>
          开一条单独的线程接着聊这件事，{name}记得这之前的对话，主对话不会被打断。
        </p>
        <p className={styles.source}>{plain(source.text)}</p>
        <TextArea
          ref={goOn}
          autoFocus
          rows={3}
          value={text}
          placeholder="想接着问什么"
          aria-label="想接着问什么"
          onChange={({ target }) => write(target.value)}
          onKeyDown={({ nativeEvent }) => keys(nativeEvent)}
        />
        {(note || (busy && !ready)) && (
          <p className={styles.about} role="status">
            {note || "还没连上，连上后马上开。"}
          </p>
        )}
        {(problem || refused) && (
          <p className={styles.problem} role="alert">
            {problem || filesRefused}
          </p>
        )}
        <footer>
          <Button onClick={onClose}>取消</Button>
          <Button tone="main" disabled={busy !== "" || text.trim() === ""} onClick={start}>
            {busy ? "正在开…" : "开线程"}
          </Button>
        </footer>
      </SheetFrame>
    </Sheet>
  );
}
