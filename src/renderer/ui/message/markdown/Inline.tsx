/*
 * Turns running text into React nodes. Text without marks takes a short way; other text is split
 * into stretches, each read into pieces by `readInline` and drawn by `draw`. Pieces that hold
 * others, such as strong text or links, come back to `draw` through `drawPiece`.
 */
import { memo, type ReactNode, useState } from "react";
import { unturned } from "../../../../shared/read.ts";
import { drawPlain, isLong, Run } from "../LongText.tsx";
import type { References } from "./blocks.ts";
import { Formula } from "./Formula.tsx";
import { type Inline, isPlain, readInline, wordsOf } from "./inline.ts";
import { Link } from "./Link.tsx";
import { safeAddress, strayHost } from "./links.ts";
import styles from "./Markdown.module.css";
import { NoteMark } from "./Notes.tsx";
import { stretchesOf } from "./stretches.ts";

/** Running text with its marks; without any it is one text node. */
export function drawText(text: string, references: References): ReactNode {
  if (isPlain(text)) return drawPlain(unturned(text));
  const stretches = stretchesOf(text);
  if (stretches.length === 1) return draw(readInline(text, references));
  const drawn = stretches.map((stretch, index) => (
    <Stretch key={index} text={stretch} references={references} />
  ));
  // Stretches are keyed by their place, so while text is added at the end, earlier ones keep their
  // component and their memo holds. It also needs the same `references` object.
  return isLong(text) ? drawn.map((stretch, index) => <Run key={index}>{stretch}</Run>) : drawn;
}

/** A part of a long text, not read again while the text grows. */
const Stretch = memo(function Stretch({ text, references }: { text: string; references: References }) {
  return draw(readInline(text, references));
});

function draw(pieces: readonly Inline[]): ReactNode {
  const [first] = pieces;
  if (pieces.length === 1 && typeof first === "string") return first;
  return pieces.map((piece, at) => {
    // Signs right behind a button were already drawn with it, so they are cut off here. A button
    // followed by "，你好" gives a span with the button and "，", then "你好". Both places must use
    // `signOf`, or a sign would be doubled or lost.
    if (typeof piece === "string")
      return isButton(pieces[at - 1]) ? piece.slice(signOf(piece).length) : piece;
    if (!isButton(piece)) return drawPiece(piece, at);
    return (
      <span key={at} className={styles.tight}>
        {drawPiece(piece, at)}
        {signOf(pieces[at + 1])}
      </span>
    );
  });
}

/** Browsers may begin a new line behind a button, whatever sign follows. */
const isButton = (piece?: Inline): boolean =>
  typeof piece === "object" && piece.kind === "link" && /^halvexbot:/i.test(piece.href);

/**
 * The run of closing signs at the start of a string; empty for other pieces, for a missing
 * neighbour and for text that begins otherwise.
 */
const signOf = (piece?: Inline): string =>
  typeof piece === "string" ? (/^[，。、；：！？）》」』”’…,.!?;:)]+/.exec(piece)?.[0] ?? "") : "";

function drawPiece(piece: Inline, key: number): ReactNode {
  if (typeof piece === "string") return piece;
  switch (piece.kind) {
    case "strong":
      return <strong key={key}>{draw(piece.children)}</strong>;
    case "em":
      return <em key={key}>{draw(piece.children)}</em>;
    case "del":
      return <del key={key}>{draw(piece.children)}</del>;
    case "code":
      return <code key={key}>{piece.text}</code>;
    case "break":
      return <br key={key} />;
    case "math":
      return <Formula key={key} text={piece.text} display={piece.display} />;
    case "note":
      return <NoteMark key={key} number={piece.number} />;
    case "image":
      return <Drawing key={key} src={safeAddress(piece.src)} alt={piece.alt} title={piece.title} />;
    case "link": {
      // If `strayHost` answers with something, it is shown in brackets behind the link's words;
      // bdi keeps its writing direction apart from theirs.
      const stray = strayHost(piece.href, wordsOf(piece.children));
      return (
        <Link key={key} href={safeAddress(piece.href)} title={piece.title}>
          {stray ? [draw(piece.children), <bdi key="stray">（{stray}）</bdi>] : draw(piece.children)}
        </Link>
      );
    }
  }
}

/** A picture in the text; what it shows in words where it can't be had. */
function Drawing({ src, alt, title }: { src: string; alt: string; title?: string }) {
  // An empty address counts as lost from the start, so no image is requested and the words stand
  // there at once. A failed load ends the same way.
  const [lost, setLost] = useState(src === "");
  if (lost) {
    return (
      <span className={styles.lost} title={title}>
        {alt || "图片未取到"}
      </span>
    );
  }
  return (
    <img
      src={src}
      alt={alt}
      title={title}
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setLost(true)}
    />
  );
}
