import { memo, useCallback, useEffect, useRef } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { hearPage } from "../../../src/renderer/app/surroundings/events.ts";
import { Attached } from "../../../src/renderer/ui/editor/Attached.tsx";
import { More, RoundButton } from "../../../src/renderer/ui/editor/Buttons.tsx";
import { Editor, type EditorHandle } from "../../../src/renderer/ui/editor/Editor.tsx";
import { useMessageKeys } from "../../../src/renderer/ui/editor/message-keys.ts";
import { Options } from "../../../src/renderer/ui/editor/Options.tsx";
import { Replying } from "../../../src/renderer/ui/editor/Replying.tsx";
import { useTurning } from "../../../src/renderer/ui/editor/turning.ts";
import { useFileDrop } from "../../../src/renderer/ui/kit/file-drop.ts";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { useDraft, useStore } from "../../store/store.ts";
import { useAttached } from "./attached.ts";
import styles from "./Composer.module.css";
import { useNames } from "./names.tsx";

interface ComposerProps {
  /** The chat that is written to: a Bot or a room. */
  bot: Bot;
  /** A reply is in progress there. */
  busy: boolean;
}

/** Where the next message of a chat is written. */
export const Composer = memo(function Composer({ bot, busy }: ComposerProps) {
  const { id: chat, name } = bot;
  const draft = useDraft(chat);
  const [{ quote, sendOnMod }, store] = useStore((state) => ({
    quote: state.replying[chat],
    sendOnMod: state.prefs.sendOnMod,
  }));
  const attached = useAttached(chat);
  const { files, coming, problem, note, add, tell } = attached;
  const value = useCallback(() => store.snapshot().drafts[chat] ?? "", [store, chat]);
  // Teaching takes the Bot's screen, which is to be seen on a computer alone.
  const phone = usePhone();
  const editor = useRef<EditorHandle>(null);
  const names = useNames(bot, editor, draft);
  const empty = draft.trim() === "" && files.length === 0;

  useTurning({ chat, quote, editor });
  useEffect(() => hearPage("halvex:begun", ({ bot }) => bot === chat && editor.current?.focus()), [chat]);

  const waits = empty || busy || coming > 0;
  const send = () => {
    if (waits) return;
    const mentions = names.targets.flatMap(({ kind, id, name }) => (kind === "bot" ? { id, name } : []));
    store.draft(chat, "");
    attached.clear();
    tell();
    void store.send(chat, draft, { quote, mentions, attachments: files });
  };

  const onKeyDown = useMessageKeys({
    choose: names.press,
    sendOnMod,
    onUnquote: quote && (() => store.reply(chat)),
    onSend: send,
    tell: waits ? undefined : tell,
  });

  const { over, drop } = useFileDrop((dropped) => void add(dropped, "file"));

  return (
    <div className={styles.composer} data-sends={chat} data-over={over || undefined} {...drop}>
      {names.list && <Options {...names.list} />}
      <div className={styles.box}>
        {quote && <Replying text={quote.text} onDrop={() => store.reply(chat)} />}
        {files.length + coming > 0 && <Attached files={files} coming={coming} onRemove={attached.remove} />}
        {(problem || note) && (
          <p className={styles.problem} role="alert" data-quiet={note && ""}>
            {problem || note}
          </p>
        )}
        <div className={styles.row}>
          <More
            onFiles={(chosen) => void add(chosen, "file")}
            onTeach={bot.room || phone ? undefined : () => store.watch(chat, true)}
          />
          <Editor
            ref={editor}
            value={value}
            subscribe={store.subscribe}
            targets={names.targets}
            offers={names.list?.id}
            active={names.active}
            placeholder={quote ? "回复…" : `给 ${name} 发消息`}
            onChange={(text) => store.draft(chat, text)}
            onQuery={names.onQuery}
            onKeyDown={onKeyDown}
            onFiles={(chosen) => void add(chosen, "paste")}
          />
          {busy ? (
            <RoundButton name="stop" label="停下" size={36} onClick={() => store.stop(chat)} />
          ) : (
            <RoundButton name="send" label="发送" size={36} disabled={empty || coming > 0} onClick={send} />
          )}
        </div>
      </div>
    </div>
  );
});
