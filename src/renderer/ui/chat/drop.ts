import { type ClipboardEvent, type DragEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { tellPage } from "../../app/surroundings/events.ts";
import { lies } from "../kit/layers.ts";
import { isSmall } from "../kit/narrow.ts";
import type { View } from "./view.ts";

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes("Files");

/**
 * Hands files that are dropped on a chat, or on what is opened over it, to its draft, where they are seen then. The
 * field of an open picture or file takes words alone: what else is pasted there goes the same way.
 */
export function useFileDrop(view: View | undefined) {
  const [dropping, setDropping] = useState(false);
  /** What the pointer has entered last: it enters the next element before it leaves this one. */
  const under = useRef<EventTarget>(null);
  // What falls on a dialog is not for the draft beneath it.
  const forFiles = (take: (event: DragEvent) => void) => (event: DragEvent) => {
    if (view && carriesFiles(event) && !lies("sheet")) take(event);
  };
  const bring = (view: View, files: File[]) => {
    // The draft takes the focus, which nothing behind an open picture can.
    flushSync(() => {
      view.set({ media: undefined, file: undefined });
      // There an open thread lies over it, too.
      if (isSmall()) view.store.openThread();
    });
    tellPage("halvex:drop-files", { bot: view.chat, files });
  };
  return {
    dropping,
    onPaste(event: ClipboardEvent) {
      const { files, types } = event.clipboardData;
      const open = view?.get().media ?? view?.get().file;
      if (!view || !open || files.length === 0 || types.includes("text/plain")) return;
      event.preventDefault();
      bring(view, [...files]);
    },
    onDragEnter: forFiles(({ target }) => {
      under.current = target;
      setDropping(true);
    }),
    onDragLeave: forFiles(({ target }) => {
      if (target === under.current) setDropping(false);
    }),
    // What is taken off the page under the pointer is never left. While files are dragged no pointer moves.
    onPointerMove: dropping ? () => setDropping(false) : undefined,
    onDragOver: forFiles((event) => {
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    }),
    onDrop: forFiles((event) => {
      event.preventDefault();
      setDropping(false);
      const files = [...event.dataTransfer.files];
      if (view && files.length > 0) bring(view, files);
    }),
  };
}
