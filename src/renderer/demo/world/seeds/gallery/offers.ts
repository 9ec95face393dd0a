import { cloudService } from "../../../../../shared/defaults.ts";
import { bot, card, person } from "../build.ts";
import { names } from "../names.ts";
import type { Stretch } from "./stretch.ts";

/** What a Bot asks, offers, proposes and needs from the person. */
export const offers: Stretch = (at) => [
  bot(at(0), "这里把每种卡片各摆一张。往下翻，哪张样子不对直接说。"),

  person(at(1), "① 周会定在哪天？（提问卡）"),
  ...card(
    "g-ask",
    at(2),
    "看了大家的日历，有三个时间能开。",
    {
      question: "周会放在哪天？",
      options: [
        { label: "周二 10:00", description: "三个人都在公司" },
        { label: "周三 16:00", description: "大家都空，会议室也有" },
        { label: "周五 11:00", description: "佐藤要线上参加" },
      ],
      allowCustom: true,
    },
    "ui__ask",
  ),
  person(at(3), "周三 16:00"),
  bot(at(4), "好，周会定在每周三 16:00，邀请已经发出去了。"),

  person(at(5), "② 早上给我发个摘要（多选提问卡）"),
  ...card(
    "g-multi",
    at(6),
    "先定一下写什么。",
    {
      question: "摘要里放哪些内容？",
      multi: true,
      options: [
        { label: "天气" },
        { label: "日程" },
        { label: "行业新闻" },
        { label: "快递", description: "有包裹在路上的时候才写" },
      ],
    },
    "ui__ask",
  ),
  person(at(7), "天气、日程"),
  bot(at(8), "记下了，明早的摘要先写这两样。"),

  person(at(9), "③ 把你做成模板（发布卡）"),
  ...card("g-pub", at(10), "打包好了，先看看预览。", {
    kind: "publish",
    title: names.gallery,
    summary: "把每种卡片各摆一张，方便看样子、提意见。",
    bot: "gallery",
    published: false,
  }),

  person(at(11), "④ 上次那个模板呢？（发布卡，已经发布的）"),
  ...card("g-pub2", at(12), "已经发布了，链接谁都能打开。", {
    kind: "publish",
    title: "周报助手",
    summary: "每周五把做完的事和下周的安排整理成一页。",
    bot: "digest",
    published: true,
    url: `${cloudService}/bot/weekly`,
  }),

  person(at(13), "⑤ 帮我盯着拉取请求（连接卡）"),
  ...card("g-conn", at(14), "要先连上 GitHub，连好我就开始盯。", {
    kind: "connect",
    app: "github",
    name: "GitHub",
    reason: "看通知和拉取请求",
  }),
  ...card("g-conn2", at(14.5), "评审记录在 Notion 里的话，也一起连上吧。", {
    kind: "connect",
    app: "notion",
    name: "Notion",
    reason: "查找和更新你共享的页面",
  }),

  person(at(15), "⑥ 找个专门写摘要的（新 Bot 卡）"),
  ...card("g-bot", at(16), `建好了，以后摘要的事直接找${names.digest}。`, {
    kind: "bot",
    bot: "digest",
    note: "每天早上发一份行业新闻摘要",
  }),

  person(at(17), "⑦ 每周一提醒我交周报（例行卡）"),
  ...card("g-routine", at(18), "设好了，下周一开始。", {
    kind: "routine",
    name: "提醒交周报",
    when: "每周一 · 9:00左右",
    note: "附上上周做完的事",
  }),

  person(at(19), "⑧ 报销单以后都这么整理（技能草稿卡）"),
  ...card("g-skill", at(20), "我把刚才的做法记成了草稿，你看看对不对。", {
    kind: "skill",
    name: "整理报销单",
    note: "收齐发票照片 → 认出金额和日期 → 填进表格 → 标出还缺的",
  }),

  person(at(21), "⑨ 搬家的事到哪一步了？（清单卡）"),
  ...card("g-task", at(22), "四件办完了两件。", {
    kind: "task",
    title: "搬家",
    items: [
      { text: "退掉现在的房子", done: true },
      { text: "找搬家公司", done: true },
      { text: "开通新家的网络", done: false },
      { text: "改快递地址", done: false },
    ],
  }),

  person(at(23), "⑩ 表单怎么做才好读？（链接卡）"),
  ...card("g-link", at(24), "看这一篇就够了。", {
    kind: "link",
    url: "https://developer.mozilla.org/zh-CN/docs/Learn_web_development/Extensions/Forms",
    title: "Web 表单",
    site: "developer.mozilla.org",
    note: "「表单验证」那一节讲了怎么写报错",
  }),

  person(at(24.02), "⑩-0 今天有什么安排？（例行建议卡）"),
  ...card("g-suggest", at(24.03), "上午没有会，下午三点去看房。这几天你都是九点问，要不要到点直接发给你？", {
    kind: "suggest",
    name: "每天早上列出日程",
    when: "工作日 · 9:00左右",
    note: "到点就发，不用你再问",
  }),

  person(at(24.05), "⑩-0a 看看中野有没有新房源（接管卡，要验证）"),
  ...card("g-takeover", at(24.08), "网站要确认是真人在看，得请你来一下。", {
    kind: "takeover",
    step: "verify",
    site: "homes.example",
    reason: "按住验证按钮，等它变绿，再回来点「弄好了」",
  }),

  person(at(24.1), "⑩-0b 怎么跟房东说我月底搬走？（草稿卡）"),
  ...card("g-draft", at(24.15), "写好了，改完可以直接复制。", {
    kind: "draft",
    to: "田中先生",
    via: "微信",
    text: "田中先生您好，我打算 12 月 26 日搬走，想跟您约个时间交还钥匙、检查房间。26 日下午您方便吗？这几年多谢您照顾。",
  }),

  person(at(24.16), "⑩-0c 回一下佐藤的邮件（草稿卡，能直接发）"),
  ...card("g-draft-send", at(24.17), "你看过没问题，我就用你的邮箱发出去。", {
    kind: "draft",
    send: "gmail",
    to: "sato@studio.example",
    subject: "Re: 设计评审的时间",
    text: "佐藤你好：\n\n评审定在周二 15:00，302 会议室，线上的链接在邀请里。\n三份设计稿我周一晚上发给你。\n\n林夏",
  }),

  person(at(24.18), "⑩-0d 销售数据做成网页了吗？（网页卡）"),
  ...card("g-page", at(24.19), "做好了，数字每天早上自己会更新。", {
    kind: "page",
    page: "demopage0000000000ab",
    title: "三地上半年销售看板",
    note: "东京、大阪、福冈，按月看",
  }),

  person(at(24.2), "⑩-1 看看私有仓库里的议题（安全表单）"),
  ...card(
    "g-secure",
    at(24.4),
    "要先登录。账号密码直接填进网页，我看不到。",
    {
      from: "gallery",
      site: "github.com",
      kind: "login",
      refs: { username: "e12", password: "e14" },
      reason: "打开私有仓库的议题列表",
    },
    "ui__secure_form",
  ),

  person(at(24.6), "⑩-2 天气数据换个来源（密钥卡）"),
  ...card(
    "g-secret",
    at(24.8),
    "可以，给我一个密钥就能换。",
    {
      from: "gallery",
      name: "openweather",
      label: "OpenWeather API Key",
      reason: "登录 openweathermap.org，在「API keys」页复制那一串",
    },
    "ui__secret",
  ),
];
