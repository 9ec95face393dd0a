/*
 * Feeds streamed deltas through `liveText` and checks what is told, what is held back and when a
 * run's text is forgotten.
 */
import { expect, test } from "vitest";
import { liveText } from "./live.ts";

const delta = (runId: string, content: string, more = {}) => ({
  event: "chat" as const,
  payload: { runId, state: "delta", message: { id: "m", role: "assistant", content }, ...more },
});

test("a message beyond all measure is told whole, but seldom", () => {
  const merge = liveText();
  // 900 parts make 9,000,000 characters. The first 20 are told one by one, up to 200,000; after
  // that each telling needs an eighth more, about 32 further times. The last one told must exceed
  // 9,000,000 / 1.125 = 8,000,000.
  const part = "字".repeat(10_000);
  const told = Array.from({ length: 900 }, () => merge(delta("a", part))).filter((event) => event !== null);
  expect(told.length).toBeLessThan(60);
  const last = told.at(-1)?.payload as { message: { content: string } } | undefined;
  expect(last?.message.content.length).toBeGreaterThan(8_000_000);
});

test("deltas become the message so far, until the run ends or too many run at once", () => {
  const merge = liveText();
  const said = (event: ReturnType<typeof delta>) =>
    (merge(event)?.payload as { message: { content: string } } | undefined)?.message.content;
  expect([said(delta("a", "你")), said(delta("b", "x")), said(delta("a", "好"))]).toEqual([
    "你",
    "x",
    "你好",
  ]);
  // Another session key makes another run, even under the same run id.
  expect(said(delta("a", "别处", { sessionKey: "s" }))).toBe("别处");
  expect(merge({ event: "chat" as const, payload: { runId: "a", state: "delta" } })).toBeNull();
  const end = { event: "chat" as const, payload: { runId: "a", state: "final" } };
  expect(merge(end)?.payload).toBe(end.payload);
  expect(said(delta("a", "新"))).toBe("新");
  // With `b`, `a` under session `s`, and `a`, these 62 make 65 runs, one over the limit. `b` grew
  // longest ago and is dropped, so it starts anew below while `a` goes on.
  for (let run = 0; run < 62; run++) said(delta(`${run}`, "…"));
  expect([said(delta("a", "的")), said(delta("b", "y"))]).toEqual(["新的", "y"]);
  expect(merge({ event: "agent", payload: null })).toEqual({ event: "agent", payload: null });
});
