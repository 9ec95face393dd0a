import type { WatchState } from "./session.ts";

export type Tone = "busy" | "wait" | "mine" | "other" | "down" | "idle";

interface Seen extends Pick<WatchState, "phase" | "control"> {
  /** A picture stands there. */
  shown: boolean;
  bot: string;
  /** What the Bot does, empty where that has no words; undefined while it rests. */
  doing: string | undefined;
}

/** Who acts in the browser now, or why nobody can tell. */
export function pill({ phase, control, shown, bot, doing }: Seen): [tone: Tone, label: string] {
  if (phase === "ended") return ["down", "连不上"];
  if (phase !== "live") return ["wait", shown ? "正在重连" : "正在连接"];
  if (control === "mine") return ["mine", `你在操作 · ${bot} 已停手`];
  if (control === "other") return ["other", "另一台设备在操作"];
  if (control === "working") return ["wait", "正在切换控制"];
  if (doing === undefined) return ["idle", "空闲"];
  return ["busy", `${bot} 在操作${doing && ` · ${doing}`}`];
}
