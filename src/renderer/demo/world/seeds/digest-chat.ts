/*
 * Builds a short chat that ends in a message marked as coming from an automation.
 */
import type { Message } from "../message.ts";
import { bot, person } from "./build.ts";
import { hour, second } from "./names.ts";
import { digestAt } from "./routines.ts";

/**
 * The question comes 20 hours before `digestAt(now)` and its reply 100 seconds later, so both
 * precede the digest.
 */
export const digestChat = (now: number): Message[] => [
  person(digestAt(now) - 20 * hour, "今天的摘要发我一份。"),
  bot(
    digestAt(now) - 20 * hour + 100 * second,
    `1. 两家地图应用同时上线了室内导航，先覆盖东京和大阪的 40 个车站。
2. 一家团队协作软件把免费版的历史记录从 90 天延长到一年。
3. 日本 10 月的平板电脑出货量同比增长 6%，教育采购占了一半。`,
  ),
  bot(
    digestAt(now),
    `**今早的行业摘要**

1. 竞品 A 的专业版涨价一成，老用户的价格到明年 3 月不变。
2. 竞品 B 发布了离线模式，评测说同步偶尔会丢最后一次修改。
3. 应用商店公布了新的审核说明，订阅页面必须写清续费日期。`,
    { vezuzidoAutomation: { kind: "cron", jobId: "r1", runId: "cron:r1:1" } },
  ),
];
