/**
 * Turns raw errors and latencies into short sentences for the person. An error takes the first
 * pattern that fits, else its own Chinese text, else this fallback.
 */
const fallback = "没读到，稍后再试";

/**
 * The first match wins, so "method not found" must stand before the general "not found". Patterns
 * are lower case because they are tested on lowered text.
 */
const sentences: [words: RegExp, sentence: string][] = [
  [/unknown method|method not found|not supported|unsupported/, "Bot 的电脑版本旧了，更新一次后才能用这里"],
  [/restarting|gateway restart|1012/, "Bot 的电脑正在重启，过一会儿再试"],
  [/timed out|timeout|time out|etimedout/, "等了太久没有回应，网络可能不太好"],
  [/not connected|offline|econnrefused|econnreset|enotfound|network/, "现在没连上，联网后再试"],
  [/unauthorized|forbidden|401|403/, "登录过期了，重新连接一次"],
  [/unexpected token|json|decod/, "收到的内容看不懂，更新 App 后再试"],
  [/too many requests|rate limit|429/, "请求太频繁了，等一分钟再试"],
  [/internal server|bad gateway|service unavailable|unavailable| 50[0234]/, "Bot 的电脑暂时没回应，稍后再试"],
  [/not found|404|no such|enoent/, "没找到，可能已经被删掉了"],
];

/** What went wrong, as a person may read it. */
export function plainReason(error: unknown): string {
  const text = (error instanceof Error ? error.message : String(error ?? "")).trim();
  const lower = text.toLowerCase();
  const known = sentences.find(([words]) => words.test(lower));
  if (known) return known[1];
  // Chinese text passes unchanged unless traces of a raw error are mixed in: "出错 error" gives the
  // fallback.
  return /[\u4e00-\u9fff]/.test(text) && !/error|exception|\{|http/.test(lower) ? text : fallback;
}

interface Signal {
  bars: 1 | 2 | 3;
  level: "good" | "fair" | "bad";
  text: string;
}

/** How well the connection is, by the milliseconds that its last question took. */
export function signal(latency?: number): Signal {
  // The session leaves the latency undefined when its probe got no answer.
  if (latency === undefined) return { bars: 1, level: "bad", text: "连接很慢或断了" };
  if (latency < 300) return { bars: 3, level: "good", text: `连接流畅（${latency} 毫秒）` };
  if (latency < 1000) return { bars: 2, level: "fair", text: `连接一般（${latency} 毫秒）` };
  // From a second on, one decimal is enough: 1234 becomes 1.2 秒.
  return { bars: 1, level: "bad", text: `连接很慢（${(latency / 1000).toFixed(1)} 秒）` };
}
