/*
 * Draws the pictures that go with the guide's pages. One types a fixed sentence letter by letter
 * through a chain of timers and then shows it as sent, with an answer below. The others hold no
 * state: they pass positions, delays and flags to the stylesheet through inline styles and data
 * attributes.
 */
import { type CSSProperties, useEffect, useState } from "react";
import { brandLook, type Look } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import styles from "./Pictures.module.css";

/**
 * Cut by UTF-16 units, so each character should be a single unit: an emoji would stand there
 * halved for one step.
 */
const typed = "把手上的事交给它，它做完再回来找你";
/**
 * In milliseconds, like the two below. The first letter comes after 700 + 70 = 770, the other 16
 * take 1120, and the sentence counts as sent 500 later, at about 2390.
 */
const startsAfter = 700;
const perLetter = 70;
const sentAfter = 500;

/** Somebody writes to the Bot, and it sets to work. */
export function Meet() {
  const [count, setCount] = useState(0);
  // Goes to true and never back, so the scene plays once per mount.
  const [sent, setSent] = useState(false);
  const whole = count === typed.length;
  // Each run arms one timer, whose state change brings the next run. Once `sent` is set neither
  // dependency changes, and the chain ends.
  useEffect(() => {
    const wait = whole ? sentAfter : count === 0 ? startsAfter + perLetter : perLetter;
    const timer = setTimeout(() => (whole ? setSent(true) : setCount(count + 1)), wait);
    // Keeps a timer from firing after the picture has left the page.
    return () => clearTimeout(timer);
  }, [count, whole]);
  return (
    <div className={styles.meet}>
      <Avatar look={brandLook} size={120} mood={sent ? "working" : undefined} />
      <p className={styles.field} data-sent={sent || undefined}>
        <span data-empty={count === 0 || undefined}>{typed.slice(0, count) || "交给 Halvex Bot…"}</span>
        <i data-lit={whole || undefined}>↑</i>
      </p>
      {sent && <p className={styles.reply}>好，我去做。</p>}
    </div>
  );
}

/** The Bot at its own computer. */
export const Computer = () => (
  <div className={styles.computer}>
    <div className={styles.window}>
      <header>
        <i className={styles.light} />
        <i className={styles.light} />
        <i className={styles.light} />
        Bot 的电脑
      </header>
      <b />
      <b />
      <b />
      <div className={styles.cards}>
        <i className={styles.card} />
        <i className={styles.card} />
        <i className={styles.card} />
      </div>
      <svg className={styles.pointer} width="18" height="18" viewBox="0 0 16 16" aria-hidden="true">
        <path d="M2 1.5 13 8l-5 1.2L5.5 14Z" fill="#111" stroke="#fff" />
      </svg>
    </div>
    <Avatar look={brandLook} size={56} mood="working" />
  </div>
);

/**
 * `x` and `y` are offsets in pixels, handed over as custom properties; `after` is the delay of the
 * animation in milliseconds. The label is also the React key, so no two may be alike.
 */
const crew: { look: Look; label: string; x: number; y: number; after: number }[] = [
  { look: { shape: "pebble", color: "coral" }, label: "每日简报", x: -150, y: -40, after: 0 },
  { look: { shape: "hex", color: "mint" }, label: "盯网页变化", x: 0, y: -110, after: 140 },
  { look: { shape: "capsule", color: "indigo" }, label: "每周周报", x: 150, y: -30, after: 280 },
];

/** Several Bots with a job each; `settled` leaves the stage to a question. */
export const Crew = ({ settled }: { settled: boolean }) => (
  <div className={styles.crew} data-settled={settled || undefined}>
    <Avatar look={brandLook} size={88} />
    {crew.map(({ look, label, x, y, after }) => (
      <span
        key={label}
        style={{ "--x": `${x}px`, "--y": `${y}px`, animationDelay: `${after}ms` } as CSSProperties}
      >
        <Avatar look={look} size={56} />
        {label}
      </span>
    ))}
  </div>
);
