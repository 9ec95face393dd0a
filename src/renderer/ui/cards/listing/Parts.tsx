import { type CSSProperties, type ReactNode, useState } from "react";
import { string } from "../../../../shared/read.ts";
import { quotable } from "../../../../shared/visible.ts";
import type { Listing, ListingItem } from "../../../app/model/listings.ts";
import { Button, IconButton } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { Icon } from "../../kit/Icon.tsx";
import { composing } from "../../kit/keyboard.ts";
import { Peek } from "../../kit/Peek.tsx";
import { useWords } from "../../kit/words.ts";
import { WebPicture } from "../../message/WebPicture.tsx";
import type { CardPlace } from "../card-place.ts";
import { Frame, type FrameProps } from "../parts/Frame.tsx";
import type { Answers } from "./answering.ts";
import { said, told } from "./listing-texts.ts";
import styles from "./Parts.module.css";

/** What flights, journeys, places and events are listed in. */
export const ListingFrame = ({ className, ...rest }: FrameProps) => (
  <Frame className={classes(styles.frame, className)} {...rest} />
);

interface ThumbProps {
  src?: string;
  /** Its first letter stands in for a picture that is not to be had. */
  label?: string;
  /** The box's size and shape. */
  frame?: CSSProperties;
  className?: string;
  /** Shows the whole picture, as a logo wants it, rather than filling the box. */
  whole?: boolean;
}

export function Thumb({ src, label, frame, className, whole }: ThumbProps) {
  const letter = label && String.fromCodePoint(label.codePointAt(0)!);
  return (
    <span
      className={classes(styles.thumb, className)}
      style={frame}
      aria-hidden="true"
      data-whole={whole || undefined}
      data-letter={letter || undefined}
    >
      <WebPicture src={src}>{letter ?? <Icon name="image" size={20} stroke={1.2} />}</WebPicture>
    </span>
  );
}

export function Stars({ value }: { value: number }) {
  const full = Math.min(5, Math.round(value));
  return (
    <span className={styles.stars} role="img" aria-label={`${value} 星`}>
      {Array.from({ length: 5 }, (_, index) => (
        <span key={index} data-full={index < full || undefined}>
          ★
        </span>
      ))}
    </span>
  );
}

/** A discount that the Bot found, over the corner of a picture. */
export function Deal({ item }: { item: ListingItem }) {
  const [deal, ...more] = [item.deal, item.dealNote, item.dealTerms].map(said).filter(Boolean);
  return (
    <Peek
      side="bottom"
      content={
        <div className={styles.dealt}>
          <b>Bot 找到了{deal}</b>
          {more.map((text) => (
            <span key={text}>{text}</span>
          ))}
        </div>
      }
    >
      <button
        type="button"
        className={styles.deal}
        aria-label={`优惠：${[deal, ...more].join("，")}`}
        onClick={(event) => event.stopPropagation()}
      >
        {deal}
      </button>
    </Peek>
  );
}

interface AskAboutProps extends Pick<CardPlace, "live" | "send"> {
  item: ListingItem;
  placeholder: string;
}

/** A field for whatever the person wants to know of one offer. */
export function AskAbout({ item, placeholder, live, send }: AskAboutProps) {
  const [text, setText] = useWords(`about ${item.name}`, "", string);
  const [asked, setAsked] = useState(false);
  const question = text.trim();
  const ask = async () => {
    if (!question || !live) return;
    setText("");
    setAsked(true);
    if ((await send(`关于「${told(item.name)}」：${question}`)) === false) setAsked(false);
  };
  const words = asked ? "已发给 Bot，还可以再问" : placeholder;
  return (
    <div className={styles.ask}>
      <input
        value={text}
        placeholder={words}
        aria-label={words}
        autoComplete="off"
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === "Enter" && !composing(event)) ask();
        }}
      />
      <IconButton name="arrowUp" label="发送" disabled={!live || !question} onClick={ask} />
    </div>
  );
}

/** A row that people scroll sideways. */
export const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <section aria-label={label} className={styles.row}>
    {children}
  </section>
);

/** What else the Bot offers to do. The words that this puts into the person's mouth stand beside it. */
export function More({ more, answers }: { more: NonNullable<Listing["more"]>; answers: Answers }) {
  const { label, prompt } = more;
  const { isGiven, isOff, early, ask } = answers;
  return (
    <span className={styles.more}>
      <Button size={28} disabled={isOff(prompt)} early={early} onClick={() => ask(prompt)}>
        {isGiven(prompt) ? "已发给 Bot" : label}
      </Button>
      {label !== prompt && <span>会替你说「{quotable(prompt)}」</span>}
    </span>
  );
}

export interface SlotsProps {
  slots: readonly string[];
  answers: Answers;
  /** What the person says to have it. */
  textOf(slot: string): string;
}

/** Times, or other tickets, one of which is asked for with a click. */
export const Slots = ({ slots, answers, textOf }: SlotsProps) => (
  <span className={styles.slots}>
    {slots.map((slot, index) => (
      <button
        type="button"
        key={index}
        className={styles.slot}
        disabled={answers.isOff(textOf(slot))}
        aria-disabled={answers.early || undefined}
        aria-pressed={answers.isGiven(textOf(slot))}
        onClick={() => answers.answer(textOf(slot))}
      >
        {slot}
      </button>
    ))}
  </span>
);
