import { type MouseEvent, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { shape, string, written } from "../../../shared/read.ts";
import { lastAsked, type UserLine } from "../../app/model/lines.ts";
import { quoteOf } from "../../app/model/text.ts";
import { useStore } from "../../app/store/store.ts";
import { comeIn } from "../../app/surroundings/meant.ts";
import { DictateBar, DictateButton } from "../dictation/Dictation.tsx";
import { useFieldDictation } from "../dictation/useFieldDictation.ts";
import { useMessageKeys } from "../editor/message-keys.ts";
import { useActing } from "../kit/acting.ts";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { goOn, useWords } from "../kit/words.ts";
import { take } from "../kit/writing.ts";
import styles from "./Answer.module.css";
import { filesRefused } from "./files-refused.ts";

export interface AnswerHandle {
  focus(): void;
  /** The next message is for what the text names. */
  quote(text: string): void;
  /** A message is written anew, and replaced once that is sent. */
  rewrite(line: UserLine): void;
  /** Adds to what the person is writing. */
  write(text: string): void;
  /** What had the focus has gone with the person's answer to it. */
  goOn(): void;
}

interface AnswerProps {
  ref: Ref<AnswerHandle>;
  threadKey: string;
  /** The person opened the thread, not the Bot. */
  reply: boolean;
  /** Somebody has just brought a file. */
  refused: boolean;
  onSend(): void;
}

/** The message that is written anew, and what the person was writing before, with what that answers. */
const readAnew = shape({ line: written, aside: written, quoted: written });
type Anew = ReturnType<typeof readAnew>;
const usual: Anew = {};

/** Where the person goes on in a thread. */
export function Answer({ ref, threadKey, reply, refused, onSend }: AnswerProps) {
  const [{ sendOnMod, last }, store] = useStore(({ prefs, threadLines }) => ({
    sendOnMod: prefs.sendOnMod,
    last: lastAsked(threadLines[threadKey])?.id,
  }));
  const [text, write, forget] = useWords("answer", "", string);
  const [anew, setAnew, endAnew] = useWords<Anew>("anew", usual, readAnew);
  const [quote, setQuote] = useWords("quote", "", string);
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(
    ref,
    () => ({
      focus: () => field.current?.focus({ preventScroll: true }),
      quote(words) {
        setQuote(quoteOf(words));
        field.current?.focus();
      },
      rewrite({ id, text: words, quote: answered = "" }) {
        setAnew(({ aside = text, quoted = quote }) => ({ line: id, aside, quoted }));
        write(words);
        setQuote(answered);
        field.current?.focus();
      },
      goOn: () =>
        setTimeout(
          () => document.activeElement === document.body && field.current?.focus({ preventScroll: true }),
        ),
      write(words) {
        write((before) => [before.trimEnd(), words].filter(Boolean).join("\n\n"));
        field.current?.focus();
      },
    }),
    [write, setAnew, setQuote, text, quote],
  );
  useEffect(() => {
    goOn(field.current);
    if (matchMedia("(pointer: fine)").matches) take(field.current);
  }, []);
  /** What was being written before comes back. */
  const leave = () => {
    if (anew.line === undefined) return;
    write(anew.aside ?? "");
    setQuote(anew.quoted ?? "");
    endAnew();
    comeIn(threadKey);
  };
  const deliver = (words: string, shown = words) => {
    const message = quote ? `[回复：${quote}]\n${words}` : words;
    if (anew.line === undefined) store.sendThread(threadKey, message);
    else store.rewriteInThread(threadKey, anew.line, message);
    setQuote("");
    forget(shown);
    acting.tell();
    leave();
    onSend();
  };
  const acting = useActing();
  const dictation = useFieldDictation({ field, text, setText: write, acting });
  /** The last words that were said are still to come. */
  const late = useRef(false);
  const send = () => {
    dictation.settle();
    const shown = field.current?.value ?? text;
    if (shown.trim() === "" || late.current) return;
    const said = dictation.finish();
    if (!said) return deliver(shown);
    late.current = true;
    void said.then((words) => {
      late.current = false;
      deliver(words, shown);
    });
  };
  /** A press on a button leaves the focus in the text, or brings it: Enter sends what is said there. */
  const onMouseDown = (event: MouseEvent) => {
    if (event.target === field.current) return;
    event.preventDefault();
    field.current?.focus();
  };
  const unquote = () => {
    setQuote("");
    field.current?.focus();
  };
  const stay = () => {
    leave();
    field.current?.focus();
  };
  const onUnquote = anew.line !== undefined ? stay : quote ? unquote : undefined;
  const tell = text.trim() === "" ? undefined : acting.tell;
  const keys = useMessageKeys({ sendOnMod, onUnquote, onSend: send, tell });
  const placeholder = reply ? "在这个线程里接着说…" : "就这个任务跟 Bot 说…";
  return (
    <footer className={styles.answer} data-sends={threadKey}>
      {anew.line !== undefined && (
        <p className={styles.quote}>
          <Icon name="pencil" size={14} />
          <span>
            {last === anew.line
              ? "在改写你上一条消息，发出去就替换它"
              : "在改写的那条后面又说了别的，发出去是一条新消息"}
          </span>
          <IconButton name="close" label="不改了" iconSize={12} onClick={stay} />
        </p>
      )}
      {quote && (
        <p className={styles.quote}>
          <span>{quote}</span>
          <IconButton name="close" label="取消回复" iconSize={12} onClick={unquote} />
        </p>
      )}
      <DictateBar dictation={dictation} />
      {acting.problem && (
        <p role="alert" data-refused>
          {acting.problem}
        </p>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the field in it is what hears the keys */}
      <div className={styles.box} onMouseDown={onMouseDown}>
        <textarea
          data-answer
          ref={field}
          rows={1}
          value={text}
          placeholder={placeholder}
          aria-label={placeholder}
          onChange={({ target }) => write(target.value)}
          onKeyDown={({ nativeEvent }) => keys(nativeEvent)}
        />
        <DictateButton dictation={dictation} className={styles.speak} />
        <IconButton
          className={styles.send}
          name="send"
          label="发送"
          side="top"
          disabled={text.trim() === ""}
          onClick={send}
        />
      </div>
      <p role="status" data-refused={refused || undefined}>
        {refused
          ? filesRefused
          : acting.note ||
            (reply ? "这里的话不会进主对话，它记得开线程之前聊过的" : "你在这里发的话只发给这个任务")}
      </p>
    </footer>
  );
}
