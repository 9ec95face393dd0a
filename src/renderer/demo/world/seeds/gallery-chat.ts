import { type Message, textPart, toolCall, toolResult } from "../message.ts";
import { bot, card, fence, person } from "./build.ts";
import { hour, minute, names } from "./names.ts";
import { board, done, permission, question, reviewForm } from "./notes.ts";

const formulas = `月供按等额本息算：

$$
m = \\frac{P \\cdot r}{1 - (1 + r)^{-n}}
$$

其中 $$P$$ 是贷款总额，$$r$$ 是月利率，$$n$$ 是期数。贷 4,500 万日元、年利率 0.65%、35 年，每月还 **¥119,821**。`;

const code = `十行就够：

\`\`\`python
from pathlib import Path

def sizes(folder: str) -> dict[str, int]:
    """每种后缀占了多少空间。"""
    total: dict[str, int] = {}
    for path in Path(folder).rglob("*"):
        if path.is_file():
            total[path.suffix] = total.get(path.suffix, 0) + path.stat().st_size
    return dict(sorted(total.items(), key=lambda item: -item[1]))
\`\`\`

用 \`sizes("下载")\` 调用，返回的字典从大到小排好了。`;

const week = `| 门店 | 周一 | 周二 | 周三 | 周四 | 周五 | 周六 | 周日 | 合计 | 环比 |
| --- | ---: | ---: | ---: | ---: | ---: | ---: | ---: | ---: | ---: |
| 新宿 | 42 | 38 | 45 | 51 | 66 | 88 | 79 | 409 | +8% |
| 涩谷 | 37 | 35 | 36 | 44 | 59 | 81 | 74 | 366 | +3% |
| 吉祥寺 | 21 | 24 | 22 | 26 | 33 | 52 | 48 | 226 | −2% |`;

/** The ways in which an answer can look, each asked for by name. The gallery of cards joins them here. */
export function galleryChat(now: number): Message[] {
  const start = now - 7 * hour;
  const at = (step: number) => start + step * minute;
  return [
    bot(at(0), "这里把每种卡片各摆一张。往下翻，哪张样子不对直接说。"),

    person(at(1), "公式能显示吗？比如房贷的月供。"),
    bot(at(1.2), formulas),

    person(at(2), "代码呢？写个统计文件夹大小的小程序。"),
    bot(at(2.2), code),

    person(at(3), "来一张宽一点的表格。"),
    bot(at(3.2), `上周三家店的客流，单位是人：\n\n${week}`),

    person(at(4), "查资料的时候，我能看到你做了哪几步吗？"),
    bot(at(4.1), [
      toolCall("g-search", "web_search", { query: "东京 周末 展览" }),
      toolCall("g-read", "web_fetch", { url: "https://museum.example/exhibitions" }),
      toolCall("g-blocked", "web_fetch", { url: "https://intranet.example/" }),
      toolCall("g-count", "exec", { command: "python3 count.py" }),
    ]),
    toolResult("g-search", "ok"),
    toolResult("g-read", "ok"),
    { ...toolResult("g-blocked", "browser navigation blocked by policy"), isError: true },
    toolResult("g-count", "12"),
    bot(
      at(4.4),
      "能，点开上面那一行就是。这次搜了一遍、读了两个网页，其中一个不让访问，最后数出 12 个展览。",
    ),

    person(at(5), "要动我的电脑，你会先问吗？"),
    bot(at(5.1), [
      toolCall("g-device", "nodes", {
        action: "invoke",
        node: names.mac,
        invokeCommand: "calendar.add",
        invokeParamsJson: JSON.stringify({ title: "看展览", startISO: "2026-11-29T14:00:00+09:00" }),
      }),
    ]),
    { ...toolResult("g-device", "用户没有同意这次操作"), isError: true },
    bot(at(5.3), "会。刚才想往日历里加一条，你没有同意，我就没有动。", {
      __vezuzido: { id: "gallery-asked-first" },
    }),
    person(
      at(5.5),
      '[reaction: 👍 id=gallery-asked-first | the user reacted 👍 to this message of yours: "会。"]',
    ),
    bot(at(5.6), "[[pass]]"),

    person(at(6), "一次要问好几样的时候呢？"),
    bot(at(6.1), `那就给你一张表单，填完一起发给我。\n\n${fence("form", reviewForm)}`),
    person(
      at(7),
      "【约设计评审】\n哪个时间：周二 15:00–16:00\n请谁来：林珂、周野\n议题：定首页的导航\n订会议室：是\n还要准备什么：（没填）",
    ),
    bot(at(7.1), "记下了：周二 15:00，请林珂和周野，定首页的导航，会议室也订好。"),

    person(at(8), "正在写代码的那几个会话怎么样了？"),
    bot(at(8.1), fence("sessions", board)),
    bot(at(8.2), fence("turn", done)),
    bot(at(8.3), fence("turn", question)),
    bot(at(8.4), fence("turn", permission)),

    person(at(9), "搬家的事到哪一步了？"),
    ...card("g-task", at(9.1), "四件办完了两件：", {
      kind: "task",
      title: "搬家",
      items: [
        { text: "退掉现在的房子", done: true },
        { text: "找搬家公司", done: true },
        { text: "开通新家的网络", done: false },
        { text: "改快递地址", done: false },
      ],
    }),

    person(at(10), "怎么告诉房东我月底搬走？"),
    ...card("g-draft", at(10.1), "草稿写好了，改完可以直接复制：", {
      kind: "draft",
      to: "田中先生",
      via: "微信",
      text: "田中先生您好，我打算 12 月 26 日搬走，想跟您约个时间交还钥匙、检查房间。26 日下午您方便吗？这几年多谢您照顾。",
    }),

    bot(at(11), "", {
      vezuzidoDeliveryMirror: {
        kind: "plugin-notice",
        type: "skills-changed",
        data: { skills: [{ name: "搬家清单", action: "created" }] },
      },
    }),

    person(at(12), "要是模型出错了会怎样？"),
    bot(at(12.1), [], { stopReason: "error", errorMessage: "Connection error." }),
    person(at(12.5), "再试一次。"),
    bot(at(12.7), "出错的时候，聊天的最下面会写明原因，也会告诉你能怎么办。刚才是网络断了，重发一次就好。"),

    person(at(13), "明白了，辛苦。"),
    bot(at(13.1), [textPart("不客气～\n[[react:🙏]]")]),
  ];
}
