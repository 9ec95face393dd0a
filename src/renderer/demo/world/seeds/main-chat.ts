/*
 * Builds the main Bot's chat as a list of messages whose times count back from the `now` it is
 * given. The long Markdown answers stand apart as constants and go in where the conversation
 * reaches them. Tool calls and their results meet through ids such as t1 and askm, so a result has
 * to repeat the id of its call. The list must run from old to new, because seed.ts places a
 * scene's extra messages by time.
 */
import { greeting } from "../../../app/model/looks.ts";
import { type Message, textPart, toolCall, toolResult } from "../message.ts";
import { bot, file, person } from "./build.ts";
import { hour, minute, names, second } from "./names.ts";

/**
 * Taken by position, so the list of designers needs at least three names; the ask below has the
 * last of them join online.
 */
const [first, another, last] = names.designers;

const weather = `明天东京**多云转小雨**，最高 14°，最低 7°。

| 时段 | 天气 | 降水概率 |
| --- | --- | --- |
| 上午 | 多云 | 20% |
| 下午 | 小雨 | 70% |

已经在你的手机上加了提醒，明早 8:00 叫你带伞。

想每天早上都收到一份摘要，可以找 [${names.digest}](halvexbot://bot?id=digest)；要算数、做表，找 [${names.analyst}](halvexbot://bot?id=analyst)。我能给你看哪些卡片，都摆在 [${names.gallery}](halvexbot://bot?id=gallery) 里。云电脑的状态在 [电脑](halvexbot://settings?id=computer) 页。`;

/**
 * Its items take 15, 20 and 20 minutes, 55 in all, and so fit the hour agreed on in the chat. The
 * backticks of the inner fence are escaped because a bare one would end the template string.
 */
const agenda = `### 设计评审议程

1. **首页改版**（15 分钟）：先看新旧两版的对比，再定用哪一版导航。
2. **设置页**（20 分钟）：分组太多，讨论合并成几组。
3. **新手引导**（20 分钟）：走一遍流程，记下卡住的地方。

> 三份设计稿会前一天发给大家，请先看一遍，会上只讨论有分歧的地方。

会议纪要可以直接用这个模板：

\`\`\`markdown
# 设计评审纪要

## 结论

## 待办
- [ ] 事项 · 负责人 · 截止日期
\`\`\``;

/**
 * The number closes two groups of a UUID-shaped name: 1 gives 00000001 and 000000000001. With two
 * digits those groups would grow past 8 and 12 characters. Width and height agree with the
 * whiteboard that pictures.ts draws.
 */
const whiteboard = (number: number) => ({
  url: `media://inbound/白板_${number}---0000000${number}-aaaa-4bbb-8ccc-00000000000${number}.png`,
  kind: "image" as const,
  contentType: "image/png",
  fileName: `白板 ${number}.png`,
  width: 600,
  height: 800,
});

/**
 * The person's message after the ask card repeats the label of one option, and the test expects it
 * back as the card's answer.
 */
export const mainChat = (now: number): Message[] => [
  bot(now - 2 * hour, greeting(names.main)),

  person(now - 60 * minute, "明天东京天气怎么样？要是下雨，提醒我带伞。"),
  bot(now - 60 * minute + 10 * second, [
    toolCall("t1", "web_search", { query: "东京 明天 天气" }),
    toolCall("t2", "nodes", {
      action: "invoke",
      node: names.phone,
      invokeCommand: "reminders.add",
      invokeParamsJson: JSON.stringify({ title: "带伞", dueISO: "2026-11-28T08:00:00+09:00" }),
    }),
  ]),
  toolResult("t1", "ok"),
  toolResult("t2", "ok"),
  bot(now - 60 * minute + 20 * second, weather),

  person(now - 50 * minute, "帮我和设计团队约个会，下周找个大家都有空的时间。"),
  bot(now - 50 * minute + 10 * second, [
    textPart(`我看了${first}、${another}和${last}三个人的日历，下周有两个大家都空着的时间。`),
    toolCall("askm", "ui__ask", {
      question: "约哪个时间？",
      options: [
        { label: "周二 15:00–16:00", description: "三个人都能到场，302 会议室也空着" },
        { label: "周四 10:00–11:00", description: `${last}要线上参加` },
        { label: "再往后推一周" },
      ],
    }),
  ]),
  toolResult("askm", { shown: true }),
  person(now - 2900 * second, "周二 15:00–16:00"),
  bot(
    now - 2890 * second,
    `约好了：**周二 15:00–16:00，302 会议室**。邀请已经发给${first}、${another}和${last}，议程草稿在下面。`,
  ),
  bot(now - 2885 * second, [textPart("设计评审议程.md"), file("设计评审议程.md", "a1")]),

  person(
    now - 2000 * second,
    "[回复：约好了：周二 15:00–16:00，302 会议室。]\n议程里加上三份设计稿：首页、设置页和新手引导。",
  ),
  person(now - 1995 * second, "再把这周东京的天气整理成一个表格文件给我。"),
  bot(now - 1993 * second, [textPart("东京天气.csv"), file("东京天气.csv", "a2", { sizeBytes: 132 })]),
  bot(now - 1990 * second, [
    textPart("顺手画成了图，气温和降水各一张，还有一段气温的动画。"),
    file("东京气温.png", "a3", { sizeBytes: 18_000, width: 480, height: 300 }),
    file("东京降水.png", "a4", { sizeBytes: 16_000, width: 480, height: 300 }),
    file("东京气温.webm", "a5", { mimeType: "video/webm", sizeBytes: 220_000, width: 640, height: 360 }),
  ]),
  bot(now - 1990 * second, agenda),

  person(now - 20 * minute, `@${names.digest} 明天的摘要里加一条：下周二下午三点开设计评审会。`),
  bot(
    now - 20 * minute + 10 * second,
    `已经跟${names.digest}说了，明天的摘要里会有这一条。设计稿都放在 [Figma](https://www.figma.com/) 上，会前可以先看看。`,
  ),

  person(now - 15 * minute, "这几张是上次评审的白板。", {
    __vezuzido: { media: [1, 2, 3, 4].map(whiteboard) },
  }),
  bot(now - 15 * minute + 10 * second, "四张都收到了，我把上面还没定的几条补进议程。"),

  person(now - 10 * minute, "谢谢，帮大忙了。"),
  bot(now - 10 * minute + 10 * second, "不客气，会前一天我再提醒你。\n[[react:❤️]]"),
];
