/*
 * Draws the marks into the picture, hands it over with their description, and then clears exactly
 * the marks that went out. Both the stored draft and the markup on the screen have to be updated,
 * since the viewer may have moved to another item meanwhile.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { MediaItem } from "../message/visuals.ts";
import { render } from "./draw.ts";
import type { MediaViewerProps } from "./MediaViewer.tsx";
import { describe, type Mark } from "./marks.ts";
import * as markup from "./markup.ts";

interface Setting {
  item: MediaItem;
  /** Names the draft of the item's marks. */
  shown: string;
  marks: readonly Mark[];
  change(next: (markup: markup.Markup) => markup.Markup): void;
  annotate: MediaViewerProps["annotate"];
  onProblem(problem: string): void;
}

/** Sends the picture as it is marked now; the note stands in its field again when it can't be drawn. */
export function useMarkedSending({ item, shown, marks, change, annotate, onProblem }: Setting) {
  const [sending, setSending] = useState(false);
  // A running send keeps the `shown` it began with; comparing it with this tells whether its item
  // is still on the screen.
  const current = useRef(shown);
  useLayoutEffect(() => {
    current.current = shown;
  });

  const sendMarked = async (text: string, from: string) => {
    setSending(true);
    onProblem("");
    try {
      const name = `${item.name.replace(/\.[^.]*$/, "")}-标注.png`;
      const drawn = new File([await render(from, marks)], name, { type: "image/png" });
      await annotate?.(describe(marks, text), drawn);
      markup.discardDraft(shown, marks);
      // Works on the markup as it is by now, so marks added during sending remain.
      if (current.current === shown) change((now) => markup.discard(now, marks));
    } catch (error) {
      markup.restoreNote(shown, text);
      if (current.current === shown) {
        // Outside markup mode the field holds a question, which the failed note must not mix with.
        change((now) => (now.marking ? { ...now, note: markup.joined(text, now.note) } : now));
        onProblem(`标注没发出去：${(error as Error).message || "画不出来"}`);
      }
    }
    setSending(false);
  };
  return [sending, sendMarked] as const;
}
