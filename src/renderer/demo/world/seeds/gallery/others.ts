/*
 * Closes the gallery's chat with shipments, events and a hotel in further states, then a form, a
 * set of pages, a file, long Markdown answers and a farewell. The content that is long or repeated
 * stands in constants, and the stretch at the end places it between the person's requests.
 * `answered` puts the closing words in a message after the card, while `card` puts them above it.
 * `now` is needed just for the delayed parcel's expected date; the other dates are fixed text.
 */
import { textPart } from "../../message.ts";
import { answered, bot, card, fence, file, person } from "../build.ts";
import { names } from "../names.ts";
import { dateAfter } from "./purchases.ts";
import type { Stretch } from "./stretch.ts";

/**
 * Goes through `fence`, which writes it as JSON inside a text message, so it may hold nothing but
 * plain JSON values: a function or an undefined field would be dropped silently.
 */
const review = {
  title: "约设计评审",
  note: "填好我就去订会议室、发邀请。",
  submit: "就这样约",
  fields: [
    {
      id: "day",
      label: "哪天",
      type: "choice",
      options: ["周二 15:00–16:00", "周三 10:00–11:00", "周四 16:00–17:00"],
    },
    { id: "who", label: "请谁来", type: "multi", options: [...names.designers] },
    { id: "topic", label: "议题", type: "text", placeholder: "一句话" },
    { id: "room", label: "订会议室", type: "confirm" },
  ],
};

/**
 * `end` completes the page id: "ef" gives `demopage0000000000ef`, 20 characters like the id ending
 * in "ab" that offers.ts uses, so a new ending must differ from these. The position sets the time,
 * from step 26.42 for the first to 26.48 for the seventh, and the introduction goes with the first
 * page alone, the rest having empty text.
 */
const pages: [id: string, end: string, title: string, note: string][] = [
  ["trip", "ef", "京都三日行程", "按天切换，出发前的准备可以打勾"],
  ["compare", "gh", "三款扫地机器人对比", "可以只看不一样的地方"],
  ["calculator", "ij", "房贷每月要还多少", "拖动金额、利率和年限，马上算出来"],
  ["checklist", "kl", "搬家清单", "做完一件勾一件，自己算进度"],
  ["report", "mn", "2026 年日本生成式 AI 市场速览", "四节正文，带目录和出处"],
  ["flashcards", "op", "五十音闪卡", "点一下翻面，认识的不再出现"],
  ["event", "qr", "周末读书会 · 第 12 期", "有倒计时、流程和常见问题"],
];

/**
 * Covers a table, a quotation and a code block in one answer. The backticks of the code block are
 * escaped because the whole text is a template literal. The command takes the eight digits of the
 * date from each start line, counts equal dates and prints the five most frequent.
 */
const plans = `三种方案放在一起看：

| 方案 | 每月 | 适合谁 |
| --- | --- | --- |
| 共享工位 | ¥18,000 | 一周去两三天 |
| 固定工位 | ¥32,000 | 每天都去 |
| 小办公室 | ¥76,000 | 两三个人一起 |

> 固定工位要签半年，共享工位可以按月退。

想自己看看哪几天去得最多，在日历导出的文件上跑这一行：

\`\`\`bash
grep '^DTSTART' office.ics | cut -d: -f2 | cut -c1-8 | sort | uniq -c | sort -rn | head -5
\`\`\``;

/**
 * The totals are typed, not computed, so a changed day needs a changed total: Nakano's 180 + 170 +
 * 190 + 200 + 260 + 390 + 350 makes 1,740. For the first three shops, Monday to Friday are ten
 * times the values of the bar chart in purchases.ts, as with 420 and 42.
 */
const visitors = `| 门店 | 周一 | 周二 | 周三 | 周四 | 周五 | 周六 | 周日 | 合计 | 环比 | 最忙的时段 |
| --- | ---: | ---: | ---: | ---: | ---: | ---: | ---: | ---: | ---: | --- |
| 新宿 | 420 | 380 | 450 | 510 | 660 | 880 | 790 | 4,090 | +8% | 18–20 点 |
| 涩谷 | 370 | 350 | 360 | 440 | 590 | 810 | 740 | 3,660 | +3% | 17–19 点 |
| 吉祥寺 | 210 | 240 | 220 | 260 | 330 | 520 | 480 | 2,260 | −2% | 14–16 点 |
| 中野 | 180 | 170 | 190 | 200 | 260 | 390 | 350 | 1,740 | +12% | 12–14 点 |`;

/** Cards in their other states, a form, more pages, and answers without a card. */
export const others: Stretch = (at, now) => [
  person(at(26.24), "⑩-24 其他包裹呢？（快递卡：已送达、延误、取消）"),
  ...answered(
    "g-ship2",
    at(26.25),
    "一共三个。",
    {
      kind: "shipment",
      title: "无印良品",
      order: "MJ-20261121-0387",
      stage: "delivered",
      status: "已送达",
      carrier: "佐川急便",
      tracking: "3610-5528-9047",
      items: ["亚麻窗帘 100 × 178"],
      events: [{ time: "11月25日 14:20", text: "放进了宅配箱 3 号" }],
    },
    "窗帘已经送到，放在宅配箱里：",
  ),
  ...answered(
    "g-ship3",
    at(26.26),
    "",
    {
      kind: "shipment",
      title: "亚马逊",
      order: "249-5571930-8846217",
      stage: "delayed",
      status: "延误",
      eta: dateAfter(now, 2),
      carrier: "日本邮政",
      tracking: "EJ482016735JP",
      url: "https://www.amazon.co.jp/gp/css/order-history",
      items: ["显示器支架"],
      events: [{ time: "昨天 9:30", text: "大雪，北陆方向的货车停运" }],
    },
    "另一个包裹延误了：",
  ),
  ...answered(
    "g-ship4",
    at(26.27),
    "",
    {
      kind: "shipment",
      title: "乐天",
      order: "216644-20261118-0152",
      stage: "cancelled",
      status: "已取消",
      items: ["台灯 白"],
      events: [{ time: "11月24日", text: "卖家缺货，¥5,480 退回信用卡" }],
    },
    "还有一单被取消了：",
  ),

  person(at(26.28), "⑩-25 周四的安排变了（日历卡：改期、取消）"),
  ...answered(
    "g-event2",
    at(26.29),
    "我去改。",
    {
      kind: "event",
      status: "updated",
      title: "数据评审",
      when: "12月4日 周五 15:00–16:00",
      location: "302 会议室",
      calendar: "工作",
      url: "https://calendar.google.com/",
    },
    "评审挪到周五了，参加的人都收到了通知。",
  ),
  ...answered(
    "g-event3",
    at(26.3),
    "",
    {
      kind: "event",
      status: "cancelled",
      title: "和供应商通话",
      when: "12月3日 周四 11:00–11:30",
      location: "线上",
      calendar: "工作",
    },
    "通话取消了。要我跟对方说一声吗？",
  ),

  person(at(26.31), "⑩-26 大阪就住中之岛那家（预订卡，酒店）"),
  ...answered(
    "g-hotel-ok",
    at(26.32),
    "正在订。",
    {
      kind: "reservation",
      category: "hotel",
      title: "中之岛河岸酒店",
      when: "12月5日 → 12月7日 · 2 晚",
      party: "1 位成人",
      place: "河景大床房",
      address: "大阪市北区中之岛 3-2-4",
      confirmation: "OSK-7719042",
      status: "已确认",
      url: "https://www.booking.com/",
      note: "12月3日 18:00 前可以免费取消",
    },
    "订好了，确认信也发到你邮箱了。",
  ),

  person(at(26.33), "⑩-27 约个设计评审（表单卡）"),
  bot(at(26.34), [textPart(`先定几样：\n\n${fence("form", review)}`)]),

  person(at(26.35), "⑩-28 评审前看点什么？（链接卡，没有说明）"),
  ...card("g-link2", at(26.36), "这篇短，十分钟能看完。", {
    kind: "link",
    url: "https://www.nngroup.com/articles/ten-usability-heuristics/",
    title: "10 Usability Heuristics for User Interface Design",
    site: "nngroup.com",
  }),

  person(at(26.39), "⑩-29 网页还能做成什么样？（网页卡，七种）"),
  ...pages.flatMap(([id, end, title, note], place) =>
    card(
      `g-pages-${id}`,
      at(26.42 + place / 100),
      place === 0 ? "这些都是 Bot 能做的网页，点「打开」能直接用：" : "",
      { kind: "page", page: `demopage0000000000${end}`, title, note },
    ),
  ),

  person(at(26.9), "⑪ 搬家公司的报价给我一份表格（文件）"),
  bot(at(26.95), [textPart("搬家报价.xlsx"), file("搬家报价.xlsx", "g1")]),

  person(at(27), "⑫ 租工位哪种划算？（普通的长回复）"),
  bot(at(28), plans),

  person(at(28.5), "⑬ 上周每家店来了多少人？（宽表格）"),
  bot(at(28.6), visitors),

  person(at(29), "都看完了，辛苦。"),
  bot(at(30), "不客气～\n[[react:🙏]]"),
];
