/*
 * Turns a written text into quotes, plain text and marked mentions. The text is first split at its
 * quotes; what lies outside them is searched for names only if it has an "@". The search function
 * is kept at module level and shared by all the texts drawn here.
 */
import { Fragment, type ReactNode } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { type MentionTarget, mentionFinder, splitQuoted } from "../../app/model/draft.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { usePage, useReady, useSource } from "../kit/page.ts";
import { type AppTarget, useApps } from "./apps.ts";
import styles from "./Said.module.css";

/** What a person wrote: plain text, but for quotes and names. */
export function Said({ text }: { text: string }) {
  // A quote is a line with ">" followed by a space or nothing: "> hi" and a bare ">" count, ">hi"
  // does not.
  const quoted = /^>(?: |$)/m.test(text);
  if (!quoted) return <Named text={text} />;
  return splitQuoted(text).map(({ kind, text: part }, index) =>
    kind === "quote" ? (
      <blockquote key={index} className={styles.quote}>
        {part}
      </blockquote>
    ) : (
      <Named key={index} text={part.replace(/^\n+|\n+$/g, "")} />
    ),
  );
}

/**
 * Text without an "@" skips `Mentions`, and with it the subscription to the Bots.
 */
const Named = ({ text }: { text: string }): ReactNode =>
  text.includes("@") ? <Mentions text={text} /> : text;

type Finder = (text: string) => (string | MentionTarget)[];

let last: { bots: readonly Bot[]; apps: readonly AppTarget[]; find: Finder } | undefined;

/** Made once for all texts while Bots and apps stay the same. */
function finderOf(bots: readonly Bot[], apps: readonly AppTarget[]): Finder {
  // Compared by identity, so a new array with equal content builds a new finder. While `last` is
  // unset the first test already holds, and `last.apps` is not read.
  if (last?.bots !== bots || last.apps !== apps) {
    const targets = bots.map(({ id, name, look }): MentionTarget => ({ kind: "bot", id, name, look }));
    last = { bots, apps, find: mentionFinder<MentionTarget>([...targets, ...apps]) };
  }
  return last.find;
}

function Mentions({ text }: { text: string }) {
  const page = usePage();
  const bots = useSource(page.bots);
  const find = finderOf(bots, useApps(page.host, useReady()));
  return find(text).map((piece, index) =>
    typeof piece === "string" ? (
      <Fragment key={index}>{piece}</Fragment>
    ) : (
      <span key={index} className={styles.mention} data-kind={piece.kind} data-copy={`@${piece.name}`}>
        {piece.kind === "bot" ? <Avatar look={piece.look} size={14} /> : "@"}
        {piece.name}
      </span>
    ),
  );
}
