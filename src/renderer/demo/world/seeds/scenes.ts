import type { Message } from "../message.ts";
import { bot, card, fence, person } from "./build.ts";
import { day, minute, names, second } from "./names.ts";

const reviewForm = {
  title: "约设计评审",
  note: "填好我就去订会议室、发邀请。",
  submit: "就这样约",
  fields: [
    {
      id: "day",
      label: "哪个时间",
      type: "choice",
      options: ["周二 15:00–16:00", "周三 10:00–11:00", "周四 16:00–17:00"],
    },
    { id: "who", label: "请谁来", type: "multi", options: [...names.designers, "何川"] },
    { id: "topic", label: "议题", type: "text", placeholder: "一句话，比如：定首页的导航" },
    { id: "room", label: "订会议室", type: "confirm" },
    { id: "more", label: "还要准备什么", type: "longtext", optional: true },
  ],
};

const board = {
  waiting: [
    {
      tag: "3f2a",
      project: "官网",
      title: "首页导航改版",
      ago: "2 分钟前",
      line: "旧导航的链接要不要保留跳转？",
    },
    {
      tag: "b7c1",
      project: "订单服务",
      title: "清掉过期的优惠券",
      ago: "6 分钟前",
      line: "想运行 npm run migrate",
      approve: true,
    },
  ],
  running: [
    { tag: "91de", project: "官网", title: "图片换成新格式", ago: "刚刚", line: "正在跑一遍构建" },
    { tag: "0c45", project: "周报脚本", title: "改成每周五发", ago: "1 分钟前" },
  ],
  projects: ["官网", "订单服务", "周报脚本"],
};

const done = {
  kind: "done",
  tag: "91de",
  project: "官网",
  title: "图片换成新格式",
  summary: "64 张图片换好了，首页小了 1.8 MB，测试都通过。",
  body: `换了 **64 张**图片，页面上看不出差别。

| 页面 | 之前 | 之后 |
| --- | --- | --- |
| 首页 | 3.1 MB | 1.3 MB |
| 价格 | 1.2 MB | 0.6 MB |

\`\`\`bash
npm run build && npm test
\`\`\``,
};

const question = {
  kind: "ask",
  tag: "3f2a",
  project: "官网",
  title: "首页导航改版",
  summary: "新导航做好了。",
  question: "旧导航的链接要不要保留跳转？",
  options: ["保留三个月", "一直保留", "不用了"],
};

const permission = {
  kind: "perm",
  tag: "b7c1",
  project: "订单服务",
  title: "清掉过期的优惠券",
  summary: "要先改数据库里的一张表。",
  question: "可以运行 npm run migrate 吗？",
};

const options = (...rows: [label: string, description?: string][]) =>
  rows.map(([label, description]) => (description ? { label, description } : { label }));

/** What each scene adds to the Bots' chats. */
const scenes: Record<string, (now: number) => Record<string, Message[]>> = {
  template: (now) => ({
    main: [
      bot(
        now - minute,
        `${names.analyst}分享了一个模板「晨报助手」，[装上试试](halvexbot://template?id=demo12345678)。`,
      ),
    ],
  }),

  form: (now) => ({
    main: [
      person(now - 2 * minute, "帮我约一次设计评审。"),
      bot(now - 100 * second, `先定几样：\n\n${fence("form", reviewForm)}`),
    ],
  }),

  sessions: (now) => ({
    main: [
      person(now - 60 * second, "列表"),
      bot(now - 58 * second, fence("sessions", board)),
      bot(now - 50 * second, fence("turn", done)),
      bot(now - 40 * second, fence("turn", question)),
      bot(now - 30 * second, fence("turn", permission)),
    ],
  }),

  ask: (now) => ({
    main: [
      person(now - 120 * second, "周会改个时间吧，这周四我不在。"),
      ...card(
        "ask-meeting",
        now - 100 * second,
        "看了大家的日历，有两个时间都空着。",
        {
          question: "周会改到哪天？",
          options: options(
            ["周三 16:00", "大家都空，会议室也有"],
            ["周五 10:00", "佐藤要线上参加"],
            ["这周不开了"],
          ),
        },
        "ui__ask",
      ),
    ],
    analyst: card(
      "ask-table",
      now - 300 * second,
      "",
      { question: "上季度的订单表要不要带上退货？", options: options(["带上"], ["不带"]) },
      "ui__ask",
    ),
    digest: [
      ...card(
        "ask-digest",
        now - day + 10 * minute,
        "以后每天早上八点发摘要。",
        {
          question: "摘要里放哪些内容？",
          multi: true,
          options: options(["行业新闻"], ["竞品价格", "只在有变化时写"], ["天气"], ["当天日程"]),
        },
        "ui__ask",
      ),
      person(now - day + 11 * minute, "行业新闻、竞品价格"),
      bot(now - day + 12 * minute, "好，明早开始按这两样发。"),
    ],
  }),
};

export const sceneMessages = (scene: string, now: number): Record<string, Message[]> =>
  (Object.hasOwn(scenes, scene) && scenes[scene]?.(now)) || {};
