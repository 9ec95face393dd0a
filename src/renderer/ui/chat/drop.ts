import { type DragEvent, useRef, useState } from "react";
import { tellPage } from "../../app/surroundings/events.ts";

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes("Files");

/** Hands files that are dropped on an element to the draft of a chat. */
export function useFileDrop(chat: string | undefined) {
  const [dropping, setDropping] = useState(false);
  /** What the pointer has entered last: it enters the next element before it leaves this one. */
  const under = useRef<EventTarget>(null);
  const forFiles = (take: (event: DragEvent) => void) => (event: DragEvent) => {
    if (chat !== undefined && carriesFiles(event)) take(event);
  };
  return {
    dropping,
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
      if (files.length > 0) tellPage("halvex:drop-files", { bot: chat!, files });
    }),
  };
}
