import type { ClipboardEvent } from "react";
import { flushSync } from "react-dom";
import { tellPage } from "../../app/surroundings/events.ts";
import { useFileDrop } from "../kit/file-drop.ts";
import { isSmall } from "../kit/narrow.ts";
import type { View } from "./view.ts";

function bring(view: View, files: File[]): void {
  // The draft takes the focus, which nothing behind an open picture can.
  flushSync(() => {
    view.set({ media: undefined, file: undefined });
    // There an open thread lies over it, too.
    if (isSmall()) view.store.openThread();
  });
  tellPage("halvex:drop-files", { bot: view.chat, files });
}

/**
 * Hands files that are dropped on a chat, or on what is opened over it, to its draft, where they are seen then. The
 * field of an open picture or file takes words alone: what else is pasted there goes the same way.
 */
export function useFilesForDraft(view: View | undefined) {
  const { over, drop } = useFileDrop(view && ((files) => bring(view, files)));
  return {
    dropping: over,
    ...drop,
    onPaste(event: ClipboardEvent) {
      const { files, types } = event.clipboardData;
      const open = view?.get().media ?? view?.get().file;
      if (!view || !open || files.length === 0 || types.includes("text/plain")) return;
      event.preventDefault();
      bring(view, [...files]);
    },
  };
}
