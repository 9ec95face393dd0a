import type { Message } from "../message.ts";
import { bot } from "./build.ts";
import { hour } from "./names.ts";

export const galleryChat = (now: number): Message[] => [
  bot(now - 7 * hour, "这里把每种卡片各摆一张。往下翻，哪张样子不对直接说。"),
];
