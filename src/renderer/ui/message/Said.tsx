import { Fragment, type ReactNode } from "react";
import { type MentionTarget, mentionFinder, splitQuoted } from "../../app/model/draft.ts";
import type { Bot } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { type AppTarget, useApps } from "./apps.ts";
import styles from "./Said.module.css";

/** What a person wrote: plain text, but for quotes and names. */
export function Said({ text }: { text: string }) {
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

const Named = ({ text }: { text: string }): ReactNode =>
  text.includes("@") ? <Mentions text={text} /> : text;

type Finder = (text: string) => (string | MentionTarget)[];

let last: { bots: readonly Bot[]; apps: readonly AppTarget[]; find: Finder } | undefined;

/** Made once for all texts while Bots and apps stay the same. */
function finderOf(bots: readonly Bot[], apps: readonly AppTarget[]): Finder {
  if (last?.bots !== bots || last.apps !== apps) {
    const targets = bots.map(({ id, name, look }): MentionTarget => ({ kind: "bot", id, name, look }));
    last = { bots, apps, find: mentionFinder<MentionTarget>([...targets, ...apps]) };
  }
  return last.find;
}

function Mentions({ text }: { text: string }) {
  const [{ bots, ready }, { host }] = useStore(({ bots, link }) => ({ bots, ready: link.phase === "ready" }));
  const apps = useApps(host, ready);
  return finderOf(
    bots,
    apps,
  )(text).map((piece, index) =>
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
