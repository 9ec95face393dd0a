import { expect, test } from "vitest";
import { mergeChatStreamMessage, type StreamedMessage } from "../../src/gateway/stream.ts";
import { createDeltas } from "./deltas.ts";

const texts = ["我先", "我先查一下", "", "查完", "查完了。"];
const events = texts.map((content) => ({
  event: "chat" as const,
  payload: { runId: "r", state: "delta", message: { role: "assistant", content } },
}));

test("whoever listens, from the start or from the middle, has the whole reply at each step", () => {
  for (const from of [0, 1, 4]) {
    const send = createDeltas();
    let merged: StreamedMessage | null = null;
    for (const [index, event] of events.entries()) {
      if (index < from) continue;
      merged = mergeChatStreamMessage(merged, send(event).payload);
      expect(merged?.content).toBe(texts[index]);
    }
  }
});
