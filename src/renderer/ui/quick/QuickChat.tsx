/*
 * Draws the panel for a quick question and joins its parts: usePicked gives the Bot, useQuestion
 * the draft, its files and the sending, useSpeaking the dictation, and intake what is captured,
 * pasted or dropped. They share one useActing, whose messages stand in the foot. Enter and Tab are
 * handled at the field, Escape through hearEscape. Whenever the host shows the panel, begin runs,
 * old messages go and the field gets the focus.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useStore } from "../../app/store/store.ts";
import { DictateBar, DictateButton } from "../dictation/Dictation.tsx";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { classes } from "../kit/classes.ts";
import { Icon } from "../kit/Icon.tsx";
import { composing, hearEscape, systemKeys } from "../kit/keyboard.ts";
import { BotButton } from "./BotButton.tsx";
import { Chips } from "./Chips.tsx";
import { Choices } from "./Choices.tsx";
import { Foot } from "./Foot.tsx";
import { useHeight } from "./height.ts";
import { intake } from "./intake.ts";
import { usePicked } from "./picked.ts";
import styles from "./QuickChat.module.css";
import { useQuestion, useQuestionText } from "./question.ts";
import { useSpeaking } from "./speaking.ts";

/** Above and below the card. */
const margin = 24;

/** The panel that asks a Bot from anywhere; the answer comes in the main window. */
export function QuickChat() {
  const [listed, { host }] = useStore((state) => state.listed);
  // Read apart from useQuestion, because usePicked has to know whether something is written, and
  // useQuestion in turn needs the Bot that usePicked gives.
  const [written] = useQuestionText();
  const { bots, bot, gone, defaultId, pick, keep } = usePicked(written.trim() !== "");
  const several = bots.length > 1;

  const acting = useActing();
  const { problem, note, tell } = acting;
  const [choosing, setChoosing] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const question = useQuestion({ bot, onReturn: pick, acting });
  const { text, setText, files, coming, add, sent, unsent, setUnsent, begin } = question;
  const card = useHeight((height) => host.quickSize(height + margin));

  const dictation = useSpeaking({ field, text, setText, acting });

  // A layout effect runs before the browser paints, so styles that depend on this mark hold from
  // the first frame.
  useLayoutEffect(() => {
    document.documentElement.dataset.quick = "1";
  }, []);
  useEffect(() => field.current?.focus(), []);
  useEffect(
    () =>
      host.onQuickShown(() => {
        begin();
        tell();
        setChoosing(false);
        requestAnimationFrame(() => field.current?.focus());
      }),
    [host, begin, tell],
  );

  const choose = (id: string) => {
    keep(id);
    tell();
    begin();
    setChoosing(false);
    field.current?.focus();
  };
  const cycle = (by: number) => {
    if (!bot || !several) return;
    // Wraps at both ends. With three Bots, a step back from the first gives -1 % 3 = -1, which
    // `at` reads as the last; a step on from the last gives 3 % 3 = 0.
    choose(bots.at((bots.indexOf(bot) + by) % bots.length)!.id);
  };

  const { capture, onPaste, onDrop } = intake(host, add, acting);

  // Whom it asks may be known only after the first words.
  const nobody = listed ? "还没有 Bot" : "想问什么";
  // While this is a text, Enter only agrees to the Bot that takes over. It therefore goes before
  // every other message in the foot, and the foot leaves out the keys for sending.
  const farewell = bot && gone !== undefined && systemKeys(`「${gone}」不在了，按 ↩ 改问 `) + bot.name;
  // Files that are still being read count as content, so the button works before they are ready.
  const nothing = !bot || !(text.trim() || files.length > 0 || coming);
  const send = (open: boolean) => {
    // This call picks the Bot that takes over, says so and returns, so that the question doesn't
    // go to someone the person hasn't agreed to.
    if (bot && gone !== undefined) {
      pick(bot.id);
      tell(`现在问的是 ${bot.name}，再按一次就发出去`);
      return;
    }
    // Comes before the field is read. The value is taken from the element because `text` belongs
    // to the last render and would miss a change made just now.
    dictation.settle();
    const typed = field.current?.value ?? "";
    // Enter gets here without passing the disabled button, so an empty question has to be stopped
    // again, this time judged by what the field holds.
    if (bot && (typed.trim() || files.length > 0 || coming))
      void question.send(open, typed, dictation.finish());
  };

  // Escape undoes one layer at a time: dictation first, then the open list, then the panel itself.
  // As an effect event it sees the current state although the listener is registered only once.
  const stepBack = useEffectEvent((event: Event) => {
    event.preventDefault();
    if (dictation.on) dictation.stop();
    else if (choosing && several) setChoosing(false);
    else host.quickHide();
  });
  // There may be no field that could have the focus.
  useEffect(() => hearEscape(stepBack), []);
  const onKeyDown = (event: KeyboardEvent) => {
    // Keys belong to the input method while it composes; without this, the Enter that confirms a
    // word would send the question.
    if (composing(event)) return;
    const mod = event.metaKey || event.ctrlKey;
    // With a single Bot cycle does nothing, yet the default is still prevented below, so Tab never
    // moves the focus out of the field.
    if (event.key === "Tab" && !mod && !event.altKey) cycle(event.shiftKey ? -1 : 1);
    else if (event.key !== "Enter" || event.shiftKey) return;
    else if (!event.repeat) send(mod);
    // A held Enter gets here too: its repeats send nothing, but mustn't add line breaks either.
    // Shift+Enter has returned above and still breaks the line.
    event.preventDefault();
  };
  /** A press on a button leaves the focus in the field, where the keys are heard. */
  const onMouseDown = (event: MouseEvent) => {
    // The press may land on the icon inside a button, hence the search upwards from the target.
    if (event.target instanceof Element && event.target.closest("button")) event.preventDefault();
  };

  return (
    <main
      className={styles.card}
      ref={card}
      data-sent={sent && ""}
      onMouseDown={onMouseDown}
      onDragOver={(event) => event.preventDefault()}
      onDrop={onDrop}
    >
      {sent && (
        <p className={styles.sent} role="status">
          <Avatar look={sent.bot.look} size={28} mood={sent.again ? "working" : "done"} />
          {sent.again
            ? `还没送到，正在再发给 ${sent.bot.name}…`
            : `${sent.later ? "连上以后发给" : "已发给"} ${sent.bot.name}，回复会出现在对话里`}
        </p>
      )}
      <div className={styles.row}>
        <BotButton bot={bot} several={several} choosing={choosing} onClick={() => setChoosing(!choosing)} />
        <textarea
          ref={field}
          className={styles.field}
          rows={1}
          placeholder={bot ? `问 ${bot.name}，或者拖个文件进来` : nobody}
          aria-label={bot ? `问 ${bot.name}` : nobody}
          value={text}
          onChange={(event) => {
            // Whoever writes on asks the next question.
            if (sent) begin();
            setText(event.target.value);
            setUnsent("");
          }}
          onKeyDown={onKeyDown}
          onPaste={onPaste}
        />
        <button type="button" className={styles.tool} aria-label="框选屏幕上的一块" onClick={capture}>
          {/* On the button itself it would be read out after its name. */}
          <span title="框选屏幕上的一块，截图放进来">
            <Icon name="capture" />
          </span>
        </button>
        <DictateButton dictation={dictation} className={styles.tool} />
        <button
          type="button"
          className={classes(styles.tool, styles.send)}
          aria-label="发送"
          disabled={nothing}
          onClick={() => send(false)}
        >
          <Icon name="send" />
        </button>
      </div>
      <DictateBar dictation={dictation} />
      {files.length > 0 && <Chips files={files} onRemove={question.remove} />}
      {choosing && several && <Choices bots={bots} current={bot} defaultId={defaultId} onChoose={choose} />}
      <Foot problem={farewell || problem || note || unsent} bot={bot} several={several} sends={!farewell} />
    </main>
  );
}
