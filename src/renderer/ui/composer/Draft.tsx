import type { Ref } from "react";
import { useStore } from "../../app/store/store.ts";
import { Editor, type EditorHandle, type EditorProps } from "../editor/Editor.tsx";

interface DraftProps extends Omit<EditorProps, "value" | "onChange"> {
  chat: string;
  ref: Ref<EditorHandle>;
}

/** Alone hears of every key. */
export function Draft({ chat, ...rest }: DraftProps) {
  const [draft, store] = useStore(({ drafts }) => drafts[chat] ?? "");
  return <Editor value={draft} onChange={(text) => store.draft(chat, text)} {...rest} />;
}
