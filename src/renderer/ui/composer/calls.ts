import { type RefObject, useEffect } from "react";
import { hearPage } from "../../app/surroundings/events.ts";
import type { EditorHandle } from "../editor/Editor.tsx";
import type { useAttached } from "./attached.ts";

/** Takes what other parts of the page bring for a chat's draft: a quotation, files, the focus. */
export function useCalls(
  chat: string,
  editor: RefObject<EditorHandle | null>,
  add: ReturnType<typeof useAttached>["add"],
): void {
  useEffect(() => {
    const ends = [
      hearPage("halvex:begun", ({ bot }) => {
        if (bot !== chat) return;
        // No letter falls between what the text was begun in and the draft.
        editor.current?.focus();
        // A dialog gives the focus back as it closes.
        setTimeout(() => editor.current?.focus());
      }),
      hearPage("halvex:quote", ({ bot, text }) => bot === chat && editor.current?.quote(text)),
      hearPage("halvex:drop-files", ({ bot, files }) => {
        if (bot !== chat) return;
        add(chat, files, "file");
        editor.current?.focus();
      }),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [chat, add, editor]);
}
