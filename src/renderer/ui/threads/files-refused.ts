import { type ClipboardEvent, type DragEvent, useState } from "react";
import { carriesFiles } from "../kit/file-drop.ts";

/** What stands at a field that takes words alone after somebody has pasted a picture there, or dropped a file. */
export const filesRefused = "线程里发不了图片和文件，请发到主对话里";

export function useFilesRefused() {
  const [refused, setRefused] = useState(false);
  const hear = {
    onPaste({ clipboardData }: ClipboardEvent) {
      if (clipboardData.files.length > 0 && !clipboardData.types.includes("text/plain")) setRefused(true);
    },
    onDragOver(event: DragEvent) {
      if (carriesFiles(event)) event.preventDefault();
    },
    onDrop(event: DragEvent) {
      if (event.dataTransfer.files.length === 0) return;
      event.preventDefault();
      setRefused(true);
    },
    onInput: () => setRefused(false),
  };
  return { refused, hear };
}
