/*
 * Folds lists of deltas through `mergeChatStreamMessage` and checks the text that is left.
 */
import { expect, test } from "vitest";
import { mergeChatStreamMessage, type StreamedMessage } from "./stream.ts";

const delta = (id: string | undefined, content: unknown) => ({ state: "delta", message: { id, content } });

test.each([
  ["appends under one id", [delta("a", "你"), delta("a", "好")], "你好"],
  ["starts anew under another", [delta("a", "先查一下"), delta("b", "查完了")], "查完了"],
  [
    "joins text parts",
    [delta("a", [{ type: "text", text: "一" }, { type: "image" }]), delta("a", "二")],
    "一二",
  ],
  ["takes an emptied reply", [delta("a", "先查一下"), delta("b", "")], ""],
  ["skips a delta without a message", [delta("a", "你"), { state: "delta" }, delta("a", "好")], "你好"],
])("%s", (_, deltas, content) => {
  let merged: StreamedMessage | null = null;
  // Null means that the delta held no message, so the text so far must be kept; otherwise the next
  // delta would start from nothing.
  for (const one of deltas) merged = mergeChatStreamMessage(merged, one) ?? merged;
  // No delta here names a role, so `assistant` is the fallback.
  expect(merged).toMatchObject({ role: "assistant", content });
});
