/*
 * Maps artifact ids to functions that make the bytes, so no text is encoded and no picture drawn
 * until an entry is called.
 */
import { fromBase64 } from "../../../app/model/attachments.ts";
import { utf8 } from "../bytes.ts";
import { bars } from "./pictures.ts";

const agenda = `# 设计评审 · 周二 15:00–16:00

1. 首页改版（15 分钟）
2. 设置页（20 分钟）
3. 新手引导（20 分钟）
`;

const weather = `日期,天气,最高,最低,降水
2026/11/24,晴,14,7,0
2026/11/25,晴,15,8,0
2026/11/26,多云,18,9,10
2026/11/27,小雨,17,11,70
`;

/** The files that the seeded chats hand out, by artifact id. */
export const artifacts: Record<string, () => Uint8Array | Promise<Uint8Array>> = {
  a1: () => utf8(agenda),
  a2: () => utf8(weather),
  a3: () => bars([14, 15, 18, 17, 16], [255, 122, 89], [255, 246, 242]),
  a4: () => bars([7, 3, 0, 1, 4], [78, 163, 255], [240, 247, 255]),
  // The dynamic import loads the large module on the first call, which makes the result a promise.
  a5: async () => fromBase64((await import("./clip.ts")).temperatureClip),
  g1: async () => fromBase64((await import("./quotation.ts")).quotation),
};
