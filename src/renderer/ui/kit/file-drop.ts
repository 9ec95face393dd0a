import { type DragEvent, useRef, useState } from "react";
import { lies } from "./layers.ts";

export const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes("Files");

/** For a part of the page on which files are dropped; `over` as long as they hang above it. */
export function useFileDrop(onFiles?: (files: File[]) => void) {
  const [over, setOver] = useState(false);
  /** What the pointer has entered last: it enters the next element before it leaves this one. */
  const under = useRef<EventTarget>(null);
  // What falls on a dialog is not for what lies beneath it.
  const forFiles = (take: (event: DragEvent) => void) => (event: DragEvent) => {
    if (onFiles && carriesFiles(event) && !lies("sheet")) take(event);
  };
  const drop = {
    onDragEnter: forFiles(({ target }) => {
      under.current = target;
      setOver(true);
    }),
    onDragLeave: forFiles(({ target }) => {
      if (target === under.current) setOver(false);
    }),
    // What is taken off the page under the pointer is never left. While files are dragged no pointer moves.
    ...(over && { onPointerMove: () => setOver(false) }),
    onDragOver: forFiles((event) => {
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    }),
    onDrop: forFiles((event) => {
      event.preventDefault();
      setOver(false);
      const files = [...event.dataTransfer.files];
      if (files.length > 0) onFiles?.(files);
    }),
  };
  return { over, drop };
}
