import {
  type Block,
  createReader,
  type Named,
  noReferences,
  type References,
  referred,
} from "./markdown/blocks.ts";
import { define } from "./markdown/frames.ts";
import { notesIn } from "./markdown/targets.ts";
import { createCutter } from "./segments.ts";

/** A part of a message as it is drawn; `text` is how the Bot wrote it. */
export type Piece =
  | { kind: "table"; text: string }
  | { kind: "text"; text: string; blocks: readonly Block[]; notes: readonly Block[][] };

interface Message {
  pieces: Piece[];
  references: References;
}

const noNotes: Block[][] = [];
const none = { links: new Map(), notes: new Map() };

/** What all of them define and name. */
function joined(all: readonly Named[]): Named {
  const joint: Named = { links: new Map(), notes: new Map(), named: new Set() };
  for (const { links, notes, named } of all) {
    for (const [label, target] of links) define(joint.links, label, target);
    for (const [label, blocks] of notes) define(joint.notes, label, blocks);
    for (const label of named) joint.named.add(label);
  }
  return joint;
}

/**
 * Reads messages that may grow. Their texts and tables share links and footnotes, wherever these are defined; what the
 * footnotes say stands below the last text.
 */
export function createMessageReader(): (text: string, live: boolean) => Message {
  const cut = createCutter();
  const readers: ReturnType<typeof createReader>[] = [];
  let before = noReferences;
  return (text, live) => {
    const segments = cut(text, live);
    const readings = segments.map((segment, index) => {
      if (segment.kind === "table") return undefined;
      readers[index] ??= createReader();
      return readers[index](segment.text, live && index === segments.length - 1);
    });
    const all = segments.map(
      ({ text }, index) => readings[index]?.own ?? { ...none, named: new Set(notesIn(text)) },
    );
    const { references, notes } = referred(joined(all), live, before);
    before = references;
    const last = readings.findLastIndex((reading) => reading !== undefined);
    const pieces = segments.flatMap(({ text }, index): Piece[] => {
      const reading = readings[index];
      if (!reading) return [{ kind: "table", text }];
      const { blocks } = reading;
      const below = index === last && notes.length > 0 ? notes : noNotes;
      if (blocks.length > 0 || below.some((note) => note.length > 0)) {
        return [{ kind: "text", text, blocks, notes: below }];
      }
      // Where links lead is shown only in a message that says nothing else.
      if (live || segments.length > 1) return [];
      return [{ kind: "text", text, blocks: [{ kind: "paragraph", text }], notes: noNotes }];
    });
    return { pieces, references };
  };
}
