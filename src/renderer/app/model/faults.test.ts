/*
 * Pins which kind wins when an error text and a reason code disagree, or when several rules match,
 * and how the shown text is cleaned.
 */
import { expect, test } from "vitest";
import { classifyFault, type FaultKind } from "./faults.ts";

// Rule order decides "token limit, then safety". A known reason beats the text, except for a quota
// or a block. "constructor" is no reason, since the codes are looked up in a Map.
test.each<[string, string | undefined, FaultKind]>([
  ["Your prompt is too long for the context window", undefined, "too_long"],
  ["The content-policy check failed", undefined, "blocked"],
  ["session history looks corrupt", undefined, "broken"],
  ["We couldn't finish this turn", undefined, "partial"],
  ["status 503", undefined, "busy"],
  ["status5030", undefined, "other"],
  ["network timeout", undefined, "timeout"],
  ["read ECONNRESET", undefined, "network"],
  ["model\\_not\\_found", undefined, "model"],
  ["Empty response", undefined, "empty"],
  ["insufficient_quota", "rate_limit", "quota"],
  ["network error", "timeout", "timeout"],
  ["token limit, then safety", undefined, "too_long"],
  ["network error", "constructor", "network"],
])("%s (%s) means %s", (error, reason, kind) => {
  expect(classifyFault(error, reason).kind).toBe(kind);
});

test("an error text is shown without the gateway's dressing", () => {
  expect(classifyFault("\u26a0\ufe0f Rate limit reached \\(5\\)")).toMatchObject({
    kind: "busy",
    text: "模型那边现在太忙了，等一会儿再试。",
    raw: "Rate limit reached (5)",
  });
  expect(classifyFault("磁盘满了").text).toBe("没做完：磁盘满了");
  // A blank error leaves raw empty, so the sentence falls back to "出错了".
  expect(classifyFault(" ", "unheard_of")).toEqual({
    kind: "other",
    text: "没做完：出错了",
    actions: ["retry"],
    raw: "",
  });
});
