import { type MouseEvent, memo, useEffect, useRef, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useDraft, useStore } from "../../app/store/store.ts";
import { noteMove } from "../cards/settled.ts";
import { DictateBar, DictateButton } from "../dictation/Dictation.tsx";
import { Attached } from "../editor/Attached.tsx";
import { More, RoundButton, type SlashCommand } from "../editor/Buttons.tsx";
import type { EditorHandle } from "../editor/Editor.tsx";
import { useMessageKeys } from "../editor/message-keys.ts";
import { Options } from "../editor/Options.tsx";
import { Replying } from "../editor/Replying.tsx";
import { useTurning } from "../editor/turning.ts";
import { useActing } from "../kit/acting.ts";
import { mayTurnToDraft } from "../kit/writing.ts";
import { useAttached } from "./attached.ts";
import styles from "./Composer.module.css";
import { useCalls } from "./calls.ts";
import { useChoices } from "./choices.tsx";
import { Draft } from "./Draft.tsx";
import { isWider, read, remembered } from "./draft-reading.ts";
import { Cutting, HintChip, Rewriting } from "./Notes.tsx";
import { useSpeaking } from "./speaking.ts";
import { useWidth } from "./width.ts";

interface ComposerProps {
  /** The chat that is written to: a Bot or a room. */
  bot: Bot;
  /** A reply is in progress there. */
  busy: boolean;
  /** The chat's own commands; none in a room. */
  commands?: readonly SlashCommand[];
  /** Out of sight, while something else stands in its place; what was typed and added stays. */
  hidden?: boolean;
}

const noCommands: readonly SlashCommand[] = [];

/** Where the next message of a chat is written. It stays while the person goes from one chat to the next. */
export const Composer = memo(function Composer(props: ComposerProps) {
  const { bot, busy, commands = noCommands, hidden = false } = props;
  const { id: chat, name, room = false } = bot;
  const acting = useActing();
  const { problem, beside, tell } = acting;
  /** Why nothing was sent just now. */
  const [early, setEarly] = useState("");
  // biome-ignore lint/correctness/useExhaustiveDependencies: then it is so no more
  useEffect(() => setEarly(""), [room && busy, chat]);
  const [waved, wave] = useState<readonly string[]>([]);
  const { files, coming, add, capture, seed, remove, release } = useAttached(chat, acting);
  const holds = files.length + coming > 0;
  const editor = useRef<EditorHandle>(null);
  const box = useRef<HTMLDivElement>(null);
  const end = useRef<HTMLDivElement>(null);
  const width = useWidth(box) - useWidth(end);

  const [reading] = useState(() => remembered(read));
  const { blank, slash, hint, long } = useDraft(chat, (draft) => reading(draft, files, room, width, isWider));
  const [{ quote, seeds, rewriting, cutting = false, sendOnMod }, store] = useStore((state) => ({
    quote: state.replying[chat],
    seeds: state.seeds[chat],
    rewriting: state.rewriting[chat] !== undefined,
    cutting: state.cutting[chat],
    sendOnMod: state.prefs.sendOnMod,
  }));
  const dictation = useSpeaking(chat, {
    hidden,
    onDone: () => mayTurnToDraft() && editor.current?.focus(),
    begin: tell,
    fail: (message) => void beside(() => Promise.reject(new Error(message))),
  });
  const choices = useChoices({ bot, commands, slash, editor });

  useEffect(() => {
    if (seeds) seed(chat, store.takeSeeds(chat));
  }, [seeds, seed, chat, store]);

  useCalls(chat, editor, add);
  useTurning({ chat, quote, rewriting, hidden, editor });

  const nothing = blank && coming === 0;
  const send = () => {
    dictation.settle();
    const draft = store.snapshot().drafts[chat] ?? "";
    if ((!draft.trim() && !holds) || cutting) return;
    if (room && busy) return setEarly("大家还在回，等他们说完再发");
    const mentions = choices.targets.flatMap(({ kind, id, name }) => (kind === "bot" ? { id, name } : []));
    tell();
    setEarly("");
    // The second of two quick presses is for the message, too.
    noteMove();
    const said = dictation.finish();
    const read = release(chat, files);
    const coming =
      said || read
        ? Promise.all([said, read]).then(([text, attachments]) => ({ text, attachments }))
        : undefined;
    store.send(chat, draft, { quote, mentions, attachments: [...files], coming });
    store.draft(chat, "");
  };

  const onKeyDown = useMessageKeys({
    choose: choices.press,
    sendOnMod,
    onUnquote: quote && (() => store.reply(chat)),
    onSend: send,
    tell: nothing || cutting || (room && busy) ? undefined : setEarly,
  });

  /** A press beside the text ends a word that is being composed, and leaves the focus in the text or brings it. */
  const onMouseDown = (event: MouseEvent<HTMLElement>) => {
    const pressed = event.target as Element;
    if (!event.currentTarget.contains(pressed) || pressed.closest("[role=textbox]")) return;
    event.preventDefault();
    editor.current?.settle();
    if (!pressed.closest("button, [role=option]")) editor.current?.focus();
  };

  const placeholder = quote ? "回复…" : files.length > 0 ? "输入消息，或直接发送" : `给 ${name} 发消息`;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field in it is what hears the keys
    <div className={styles.composer} hidden={hidden} data-sends={chat} onMouseDown={onMouseDown}>
      {choices.list && <Options {...choices.list} />}
      {hint && !waved.includes(hint.key) && !choices.naming && (
        <HintChip
          label={hint.label}
          onTake={() => {
            store.draft(chat, hint.text);
            editor.current?.focus();
          }}
          onWave={() => wave([...waved, hint.key])}
        />
      )}
      {cutting ? <Cutting /> : rewriting && <Rewriting chat={chat} acting={acting} />}
      <div
        className={styles.box}
        ref={box}
        data-composer
        data-mod-sends={sendOnMod || undefined}
        data-tall={long || holds || quote ? "" : undefined}
      >
        {quote && <Replying text={quote.text} onDrop={() => store.reply(chat)} />}
        {holds && <Attached files={files} coming={coming} onRemove={(id) => remove(chat, id)} />}
        {problem && (
          <p className={styles.problem} role="alert">
            {problem}
          </p>
        )}
        {early && (
          <p className={styles.problem} data-quiet role="status">
            {early}
          </p>
        )}
        <DictateBar dictation={dictation} />
        <div className={styles.row}>
          <More
            commands={commands}
            onFiles={(chosen) => {
              add(chat, chosen, "file");
              editor.current?.focus();
            }}
            onCapture={() =>
              capture(chat, store.host).then((added) => added && mayTurnToDraft() && editor.current?.focus())
            }
            onTeach={bot.room ? undefined : () => store.watch(chat, true)}
          />
          <Draft
            key={chat}
            ref={editor}
            chat={chat}
            targets={choices.targets}
            offers={choices.list?.id}
            active={choices.active}
            placeholder={placeholder}
            onQuery={choices.onQuery}
            onKeyDown={onKeyDown}
            onFiles={(chosen) => add(chat, chosen, "paste")}
          />
          <div className={styles.end} ref={end}>
            <DictateButton dictation={dictation} />
            {busy && (room || nothing) ? (
              <RoundButton name="stop" label="停下" onClick={() => store.stop(chat)} />
            ) : (
              <RoundButton name="send" label="发送" disabled={nothing || cutting} onClick={send} />
            )}
          </div>
        </div>
      </div>
    </div>
  );
});
