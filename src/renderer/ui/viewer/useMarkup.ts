import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { string } from "../../../shared/read.ts";
import { useActing } from "../kit/acting.ts";
import { useWords } from "../kit/words.ts";
import type { MediaItem } from "../message/visuals.ts";
import { render } from "./draw.ts";
import type { MediaViewerProps } from "./MediaViewer.tsx";
import { describe } from "./marks.ts";
import * as markup from "./markup.ts";

interface Setting extends Pick<MediaViewerProps, "scope" | "annotate"> {
  /** Is on the screen. */
  item: MediaItem;
}

/** The markup of the item on the screen. What was not sent is kept, for each item by itself. */
export function useMarkup({ item, scope = "", annotate }: Setting) {
  const draftKey = ({ key }: MediaItem) => `${scope}|${key}`;
  const shown = draftKey(item);
  const [question, keepQuestion] = useWords(`about ${shown}`, "", string);
  const [{ marked, of }, setState] = useState(() => ({ marked: markup.begin(shown, question), of: shown }));
  // What was being asked about the picture before is asked about this one.
  if (of !== shown)
    setState({
      marked: markup.begin(shown, markup.joined(question, marked.marking ? "" : marked.note)),
      of: shown,
    });
  const change = useCallback(
    (how: (now: markup.Markup) => markup.Markup) => setState((now) => ({ ...now, marked: how(now.marked) })),
    [],
  );
  const [sending, setSending] = useState(false);
  const { problem, beside, tell } = useActing();
  const { marks } = marked;
  const current = useRef(shown);
  useLayoutEffect(() => {
    current.current = shown;
    markup.keepDraft(shown, marked);
    keepQuestion(markup.questionIn(marked));
  }, [shown, marked, keepQuestion]);

  /** Sends the picture as it is marked now; the note stands in its field again when it can't be drawn. */
  const send = async (text: string, from: string) => {
    const work = async () => {
      try {
        const picture = await render(from, marks);
        const { type } = picture;
        const name = `${item.name.replace(/\.[^.]*$/, "")}-标注.${type === "image/png" ? "png" : "jpg"}`;
        const drawn = new File([picture], name, { type });
        await annotate?.(describe(marks, text), drawn);
      } catch (error) {
        markup.restoreNote(shown, text);
        if (current.current === shown)
          change((now) => (now.marking ? { ...now, note: markup.joined(text, now.note) } : now));
        throw error;
      }
      markup.discardDraft(shown, marks);
      if (current.current === shown) change((now) => markup.discard(now, marks));
    };
    setSending(true);
    await beside(work, undefined, "标注没发出去");
    setSending(false);
  };

  return {
    marked,
    change,
    sending,
    /** Why the last marks didn't go out. */
    problem,
    send,
    toggle: () => change((now) => (now.marking ? markup.leaveMarking(now) : markup.enterMarking(now, shown))),
    /** Another item comes on the screen; a question goes along to it. */
    leave() {
      tell();
      if (!marked.marking) keepQuestion("");
    },
    /** Whether an item has marks that were not sent. */
    waits: (one: MediaItem) => (one === item ? marks.length > 0 : Boolean(markup.draftOf(draftKey(one)))),
  };
}
