import { type DragEvent, useRef, useState } from "react";
import { tellPage } from "../../app/page/events.ts";

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes("Files");

/** Hands files that are dropped on an element to the draft of a chat. */
export function useFileDrop(chat: string | undefined) {
  const [dropping, setDropping] = useState(false);
  /** The pointer enters an inner element before it leaves the outer one. */
  const depth = useRef(0);
  const move = (by: number) => {
    depth.current = Math.max(0, depth.current + by);
    setDropping(depth.current > 0);
  };
  const forFiles = (take: (event: DragEvent) => void) => (event: DragEvent) => {
    if (chat !== undefined && carriesFiles(event)) take(event);
  };
  return {
    dropping,
    onDragEnter: forFiles(() => move(1)),
    onDragLeave: forFiles(() => move(-1)),
    onDragOver: forFiles((event) => {
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    }),
    onDrop: forFiles((event) => {
      event.preventDefault();
      move(-depth.current);
      const files = [...event.dataTransfer.files];
      if (files.length > 0) tellPage("halvex:drop-files", { bot: chat!, files });
    }),
  };
}
