/*
 * Draws a person's text with its quotes set apart and its mentions marked, including Bots that
 * have been renamed since. Quotes are split off first, then the remaining parts are searched for
 * names if they contain an "@". Present names are found by one finder shared between texts; names
 * from the time of writing need a second pass for the one message. Text that is no mention goes
 * through `drawPlain`, except inside quotes.
 */
import { Fragment, type ReactNode } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { type MentionTarget, mentionFinder, splitQuoted } from "../../app/model/draft.ts";
import type { Mention } from "../../app/model/lines.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { classes } from "../kit/classes.ts";
import { appLogos } from "../kit/logos.ts";
import { usePage, useReady, useSource } from "../kit/page.ts";
import { type AppTarget, useApps } from "./apps.ts";
import { drawPlain } from "./LongText.tsx";
import styles from "./UserText.module.css";

interface UserTextProps {
  text: string;
  /** Whom it named, under the names of then. */
  mentions?: readonly Mention[];
}

/** What a person wrote: plain text, but for quotes and names. */
export function UserText({ text, mentions }: UserTextProps) {
  // The ">" must begin a line and be followed by a space or the line's end, so ">_<" is no quote.
  const quoted = /^>(?: |$)/m.test(text);
  if (!quoted) return <Named text={text} mentions={mentions} />;
  return splitQuoted(text).map(({ kind, text: part }, index) =>
    kind === "quote" ? (
      <blockquote key={index} className={styles.quote}>
        {part}
      </blockquote>
    ) : (
      <Named key={index} text={part.replace(/^\n+|\n+$/g, "")} mentions={mentions} />
    ),
  );
}

const Named = ({ text, mentions }: UserTextProps): ReactNode =>
  text.includes("@") ? <Mentions text={text} mentions={mentions} /> : drawPlain(text);

type Finder = (text: string) => (string | MentionTarget)[];

/**
 * Holds one entry only, for the latest pair of lists.
 */
let last: { bots: readonly Bot[]; apps: readonly AppTarget[]; find: Finder } | undefined;

/** Made once for all texts while Bots and apps stay the same. */
function finderOf(bots: readonly Bot[], apps: readonly AppTarget[]): Finder {
  // Both lists are compared by identity, so they must be replaced and not changed in place for new
  // names to be found.
  if (last?.bots !== bots || last.apps !== apps) {
    const targets = bots.map(({ id, name, look }): MentionTarget => ({ kind: "bot", id, name, look }));
    last = { bots, apps, find: mentionFinder<MentionTarget>([...targets, ...apps]) };
  }
  return last.find;
}

/** Bots that have another name since the message was written. */
const renamed = (bots: readonly Bot[], mentions: readonly Mention[]): MentionTarget[] =>
  mentions.flatMap(({ id, name }) => {
    // A Bot that is gone, or still has the same name, gives no target here.
    const bot = bots.find((one) => one.id === id);
    return bot && bot.name !== name ? { kind: "bot", id, name, look: bot.look } : [];
  });

function Mentions({ text, mentions = [] }: UserTextProps) {
  const page = usePage();
  const bots = useSource(page.bots);
  const find = finderOf(bots, useApps(page.host, useReady()));
  const former = renamed(bots, mentions);
  const pieces =
    former.length > 0
      ? find(text).flatMap((piece) => (typeof piece === "string" ? mentionFinder(former)(piece) : piece))
      : find(text);
  // An app without a logo of its own in `appLogos` falls back to a plain "@".
  return pieces.map((piece, index) =>
    typeof piece === "string" ? (
      <Fragment key={index}>{drawPlain(piece)}</Fragment>
    ) : (
      <span
        key={index}
        className={classes("mention", styles.mention)}
        data-kind={piece.kind}
        data-copy={`@${piece.name}`}
      >
        {piece.kind === "bot" ? (
          <Avatar look={piece.look} size={14} />
        ) : piece.kind === "app" && Object.hasOwn(appLogos, piece.app) ? (
          <img className={styles.logo} src={appLogos[piece.app]} alt="" width={14} height={14} />
        ) : (
          "@"
        )}
        {piece.name}
      </span>
    ),
  );
}
