/*
 * Holds the plain objects that scenes.ts turns into fenced blocks: a form, a board of coding
 * tasks, and three turns that report on those tasks. The board and the turns are tied only by
 * their tags, so a tag, project or title changed in one place has to change in the other too.
 */
import { names } from "./names.ts";

// What stands in the fenced blocks of the seeded chats.

export const reviewForm = {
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

/**
 * The waiting tasks 3f2a and b7c1 come back below as a question and a permission, and the running
 * 91de as done.
 */
export const board = {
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

/**
 * The saving in the summary follows from the table: 3.1 MB before less 1.3 MB after is 1.8 MB.
 */
export const done = {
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

export const question = {
  kind: "ask",
  tag: "3f2a",
  project: "官网",
  title: "首页导航改版",
  summary: "新导航做好了。",
  question: "旧导航的链接要不要保留跳转？",
  options: ["保留三个月", "一直保留", "不用了"],
};

/**
 * Carries no options of its own, unlike the question above.
 */
export const permission = {
  kind: "perm",
  tag: "b7c1",
  project: "订单服务",
  title: "清掉过期的优惠券",
  summary: "要先改数据库里的一张表。",
  question: "可以运行 npm run migrate 吗？",
};
