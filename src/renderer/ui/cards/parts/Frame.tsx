import type { ComponentProps, ReactNode } from "react";
import { classes } from "../../kit/classes.ts";
import { Icon, type IconName } from "../../kit/Icon.tsx";
import styles from "./Frame.module.css";

export interface FrameProps extends ComponentProps<"article"> {
  /** The card's name for a screen reader. */
  label: string;
  /** As wide as the enlarged view that it stands in. */
  wide?: boolean;
}

/** What every card is drawn in. Its parts stand below each other. */
export const Frame = ({ label, wide, className, ...rest }: FrameProps) => (
  <article
    aria-label={label}
    className={classes(styles.frame, className)}
    data-wide={wide || undefined}
    {...rest}
  />
);

interface HeadProps {
  /** An icon's name, or what stands in its place, 36 pixels wide. */
  mark?: IconName | Exclude<ReactNode, string>;
  title: ReactNode;
  note?: ReactNode;
  /** What stands at the end of the line: a button, or how things are. */
  children?: ReactNode;
}

/** What the card is about. */
export const Head = ({ mark, title, note, children }: HeadProps) => (
  <header className={styles.head}>
    {typeof mark === "string" ? (
      <span className={styles.mark}>
        <Icon name={mark as IconName} size={18} />
      </span>
    ) : (
      mark
    )}
    <div className={styles.words}>
      <b>{title}</b>
      {note && <span>{note}</span>}
    </div>
    {children}
  </header>
);

/** A sentence of the card's: what the Bot says about it, what the person should know, or what went wrong. */
export const Note = ({ tone, children }: { tone?: "quiet" | "error"; children: ReactNode }) => (
  <p className={styles.note} data-tone={tone} role={tone === "error" ? "alert" : undefined}>
    {children}
  </p>
);

/** The buttons at the foot. */
export const Actions = ({ className, children }: { className?: string; children: ReactNode }) => (
  <footer className={classes(styles.actions, className)}>{children}</footer>
);

/** Who gets to read what the person types here: all other words on the card are the Bot's, and so is its name. */
export const Readers = ({ room }: { room: boolean }) => (
  <small className={styles.readers}>
    {room ? "会作为消息发到群里，群里的 Bot 都能看到" : "会作为消息发给 Bot，它看得到"}
  </small>
);
