/*
 * Binds the editor to one chat's draft: the store gives the text and its changes, and what is
 * typed goes back under the same chat.
 */
import { type Ref, useCallback } from "react";
import { useOps } from "../../app/store/store.ts";
import { Editor, type EditorHandle, type EditorProps } from "../editor/Editor.tsx";

interface DraftProps extends Omit<EditorProps, "value" | "subscribe" | "onChange"> {
  chat: string;
  ref: Ref<EditorHandle>;
}

export function Draft({ chat, ...rest }: DraftProps) {
  const store = useOps();
  // A chat without a draft reads as empty text.
  const value = useCallback(() => store.snapshot().drafts[chat] ?? "", [store, chat]);
  return (
    <Editor
      value={value}
      subscribe={store.subscribe}
      onChange={(text) => store.draft(chat, text)}
      {...rest}
    />
  );
}
