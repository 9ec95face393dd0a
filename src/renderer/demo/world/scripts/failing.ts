/*
 * Ends a run with an error whose text depends on a keyword in the message, so that each kind of
 * failure can be called up by hand.
 */
import type { Script } from "../runs.ts";

const busy = "The AI service needs a short break. Please try again in a few minutes.";

/** The texts with which runs end, by kind of failure. */
const demoFaults: Readonly<Record<string, string>> = {
  busy,
  timeout: "LLM request timed out.",
  network: "Connection error.",
  too_long:
    "Context overflow: prompt too large for the model. Try /reset (or /new) to start a fresh session, or use a larger-context model.",
  blocked: "LLM request rejected: Content Exists Risk (data_inspection_failed)",
  quota: "这周的积分用完了 (halvex_quota)",
  broken: "Session history looks corrupted (tool call input missing). Use /new to start a fresh session.",
  other: "Something odd happened.",
};

/** Fails as the message asks: "模拟出错：quota". */
export const failing =
  (text: string): Script =>
  (reply) => {
    // The colon may be wide, narrow or absent: "模拟出错：quota" and "模拟出错 quota" both give "quota".
    const kind = /模拟出错(?:[：:]?\s*([a-z_]+))?/.exec(text)?.[1] ?? "";
    // The own-property test keeps a word like "constructor" from finding something inherited;
    // unknown words and a missing one get the busy text.
    reply.fail(1200, Object.hasOwn(demoFaults, kind) ? (demoFaults[kind] ?? busy) : busy);
  };
