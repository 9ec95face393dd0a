import type { CloudStatus } from "../../../src/renderer/app/cloud-computer.ts";

/** How the Bots' computer is doing. */
export const cloudWords: Readonly<Record<CloudStatus["state"], string>> = {
  running: "运行中",
  asleep: "休眠中",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};
