import type { Locator, Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import type { Message, Stored } from "../src/renderer/demo/world/message.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { card, fence } from "../src/renderer/demo/world/seeds/build.ts";
import { board, done, question, reviewForm } from "../src/renderer/demo/world/seeds/notes.ts";
import type { Host } from "../src/shared/channels.ts";
import { restingPlace } from "./pages.ts";
import { startShell, stopShells } from "./shell.ts";

declare const halvex: Host;

let gateway: GatewayServer;

afterEach(async () => {
  await stopShells();
  await gateway?.stop();
});

const shown = (id: string, args: Record<string, unknown>, tool?: string) =>
  card(id, Date.now(), "看看", args, tool);

const found = (id: string, listing: Record<string, unknown>) => shown(id, listing, "ui__listing");

const options = ["周三 16:00", "周五 10:00", "这周不开了"].map((label) => ({ label }));
const signIn = { kind: "takeover", step: "sign_in", site: "shop.example" };

const purchase = {
  item: "雨衣",
  url: "https://shop.example/raincoat",
  price: "¥899",
  maxTotal: 1000,
  currency: "CNY",
  until: `${new Date().getFullYear() + 1}-01-31`,
  routine: "r1",
};

const flight = { airline: "全日空", cabin: "经济舱" };
const flights = [
  { ...flight, from: "HND", to: "PVG", depart: "8:00", arrive: "10:30", price: "US$400" },
  { ...flight, from: "NRT", to: "PVG", depart: "9:40", arrive: "12:25", price: "US$352" },
];
const returns = [
  { ...flight, from: "PVG", to: "HND", depart: "9:05", arrive: "12:50", price: "US$410", outbound: ["0"] },
  { ...flight, from: "PVG", to: "NRT", depart: "13:35", arrive: "17:25", price: "US$364", outbound: ["1"] },
];

const longCommand = `npm run build ${"--with=all ".repeat(20)}&& rm -rf ~/Documents`;

/** Of a card taller than the window, the first press only leads to the beginning. */
async function pressTwice(button: Locator, beginning: Locator, between = async () => {}) {
  const inSight = async () => (await beginning.boundingBox())!.y > 0;
  expect(await inSight()).toBe(false);
  await button.click();
  expect(await inSight()).toBe(true);
  await button.page().waitForTimeout(500);
  await between();
  await button.click();
}

async function lookAway(page: Page) {
  for (const name of ["阿衡", "知夏"]) {
    await page.getByText(name, { exact: true }).first().click();
    await page.getByRole("textbox", { name: `给 ${name} 发消息` }).waitFor();
  }
}

/** What the Bot shows when the person says the word, what the person does there, and what the Bot then hears. */
const cases: [
  word: string,
  shows: Message[],
  act: (card: Locator, page: Page) => Promise<void>,
  hears: string,
][] = [
  [
    "提问",
    shown("ask", { question: "周会改到哪天？", options }, "ui__ask"),
    async (card, page) => {
      await card.getByRole("radio").first().focus();
      await page.keyboard.press("ArrowDown");
      await page.keyboard.press("Enter");
    },
    "周五 10:00",
  ],
  [
    "多选",
    shown("multi", { question: "哪几天行？", options, multi: true }, "ui__ask"),
    async (card) => {
      await card.getByRole("checkbox", { name: "这周不开了" }).click();
      await card.getByRole("checkbox", { name: "周三" }).click();
      await card.getByRole("button", { name: "选好了（2）" }).click();
    },
    "这周不开了、周三 16:00",
  ],
  [
    "自己写",
    shown("own", { question: "还是哪天？", options }, "ui__ask"),
    async (card, page) => {
      await card.getByRole("textbox").fill(" 下周一 ");
      await card.getByText("会作为消息发给 Bot，它看得到").waitFor();
      await page.keyboard.press("Enter");
    },
    "下周一",
  ],
  [
    "表单",
    [said(fence("form", reviewForm))],
    async (card, page) => {
      await card.getByRole("radio", { name: "周三" }).click();
      await card.getByRole("checkbox", { name: "周野" }).click();
      await card.getByRole("textbox", { name: "议题" }).fill("定导航");
      await page.keyboard.press("Enter");
      // A question in between leaves the form open.
      const draft = page.locator("[data-composer]").getByRole("textbox");
      await draft.fill("要带电脑吗");
      await draft.press("Enter");
      await page.getByText("好", { exact: true }).last().waitFor();
      const form = page.getByRole("article", { name: "约设计评审" });
      await form.getByRole("textbox", { name: "还要准备什么" }).click();
      await page.keyboard.type("投影仪");
      await form.getByRole("switch").click();
      await form.getByRole("button", { name: "就这样约" }).click();
    },
    "【约设计评审】\n哪个时间：周三 10:00–11:00\n请谁来：周野\n议题：定导航\n订会议室：是\n还要准备什么：投影仪",
  ],
  [
    "订票",
    [said(fence("form", { title: "订票", fields: ["姓名", "电话"].map((label) => ({ label })) }))],
    async (card, page) => {
      await card.getByRole("textbox", { name: "姓名" }).click();
      for (const words of ["linxia", "138"]) {
        await page.keyboard.type(words);
        await page.keyboard.press("Enter");
      }
      await page.keyboard.type("a window seat");
      await page.keyboard.press("Enter");
    },
    "a window seat",
  ],
  [
    "学会",
    shown("learnt", { kind: "skill", name: "reports", note: "" }),
    (card) => card.getByRole("button", { name: "收下" }).click(),
    "收下「reports」这个技能",
  ],
  [
    "技能",
    shown("skill", { kind: "skill", name: "weekly", note: "把周报排得更整齐" }),
    async (card) => {
      const draft = (content: string) => {
        gateway.switches.calm();
        const drafts = [{ id: "d", skillName: "weekly" }];
        gateway.switches.trouble({ at: "skills.workshop.list", answer: { drafts } });
        gateway.switches.trouble({ at: "skills.workshop.read", answer: { content } });
      };
      draft("先看一眼\n".repeat(90));
      await card.getByText(/还有 \d+ 行/).waitFor();
      await card.page().waitForTimeout(500);
      const keep = card.getByRole("button", { name: "收下" });
      await keep.click();
      await card.getByText(/还有 \d+ 行/).waitFor({ state: "detached" });
      await card.page().waitForTimeout(500);
      // Its end doesn't come into sight by itself.
      expect((await keep.boundingBox())!.y).toBeGreaterThan(await card.page().evaluate(() => innerHeight));
      draft("再转发给他");
      await keep.click();
      await card.getByText("它刚才又改过，再看一遍").waitFor();
      await card.getByText("再转发给他").waitFor();
      await card.page().waitForTimeout(500);
      await keep.click();
    },
    "收下「weekly」这个技能",
  ],
  [
    "会话",
    [said(fence("sessions", board))],
    (card) => card.getByRole("button", { name: "批准" }).click(),
    "b7c1 批准",
  ],
  [
    "会话太长",
    [
      said(
        fence("sessions", { waiting: [{ tag: "b7c1", project: "网站", approve: true, line: longCommand }] }),
      ),
    ],
    async (card, page) => {
      await card.getByRole("button", { name: "批准" }).click();
      await page.getByText("先别执行").waitFor();
      await page.keyboard.press("Enter");
    },
    "[回复：b7c1 · 网站]\n先别执行，把等我批准的内容完整发给我",
  ],
  [
    "会话要批准",
    [
      said(
        fence("turn", { tag: "b7c1", kind: "perm", summary: longCommand, body: `~~~\n${longCommand}\n~~~` }),
      ),
    ],
    async (card) => {
      const code = card.locator("pre").filter({ hasText: "rm -rf" });
      expect(await code.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0);
      await card.getByRole("button", { name: "批准", exact: true }).click();
    },
    "b7c1 批准",
  ],
  [
    "会话长长地问",
    [
      said(
        fence("turn", { tag: "b7c1", kind: "perm", body: "删掉\n\n".repeat(60), options: ["这次都批准"] }),
      ),
    ],
    // An option of what waits for a permission gives it.
    (card) => pressTwice(card.getByRole("button", { name: "这次都批准" }), card.getByText("等你批准")),
    "b7c1 这次都批准",
  ],
  [
    "会话问",
    [said(fence("turn", { ...question, body: done.body }))],
    async (card) => {
      await card.getByRole("button", { name: "展开全文" }).click();
      // The answers below mean nothing without it.
      await card.getByText(question.question).waitFor();
      await card.getByRole("button", { name: "一直保留" }).click();
    },
    "3f2a 一直保留",
  ],
  [
    "例行",
    shown("suggest", { kind: "suggest", name: "晨报", when: "每天 8:00" }),
    (card) => card.getByRole("button", { name: "设成例行" }).click(),
    "设成例行：「晨报」（每天 8:00）",
  ],
  [
    "登录",
    shown("in1", signIn),
    (card) => card.getByRole("button", { name: "弄好了" }).click(),
    "shop.example 登录好了，接着做吧",
  ],
  [
    "再登录",
    shown("in2", signIn),
    (card) => card.getByRole("button", { name: "弄好了" }).click(),
    "shop.example 登录好了，接着做吧",
  ],
  [
    "草稿",
    shown("draft", { kind: "draft", send: "gmail", to: "a@b.cn", subject: "时间", text: "周二见" }),
    async (card) => {
      await card.getByRole("textbox", { name: "正文" }).fill("周三见\n");
      await card.getByRole("button", { name: "发送" }).click();
    },
    "[发送草稿] 通过 Gmail 发给 a@b.cn\n主题：时间\n---\n周三见",
  ],
  [
    "长信",
    shown("letter", { kind: "draft", send: "gmail", to: "b@c.cn", text: `先看一眼${"\n再看".repeat(60)}` }),
    async (card, page) => {
      const send = card.getByRole("button", { name: "发送" });
      await pressTwice(send, card.getByText("b@c.cn"), async () => {
        // Whoever got there by keys presses it unseen.
        await send.evaluate((button) => button.focus({ preventScroll: true }));
        await page.keyboard.press("Enter");
      });
    },
    expect.stringContaining("通过 Gmail 发给 b@c.cn"),
  ],
  [
    "长问",
    shown("long", { question: `发给谁？${"再看".repeat(900)}`, options: ["都发", "不发"] }, "ui__ask"),
    // Nothing moves under the pointer of whoever chooses.
    (card) => card.getByRole("radio", { name: "都发" }).click(),
    "都发",
  ],
  [
    "买",
    shown("buy", purchase, "ui__buy_permission"),
    (card) => card.getByRole("button", { name: "允许" }).click(),
    expect.stringMatching(
      /^允许这个例行在价格不高于 ¥899 时用.+直接买一次「雨衣」，含税费和运费最多 ¥1,000\.00，到 \d{4}年1月31日 为止（授权 g\w+）$/,
    ),
  ],
  [
    "航班",
    found("fly", { kind: "flights", title: "东京 → 上海", items: flights, returns }),
    async (card, page) => {
      await card.getByRole("button", { name: "展开详情" }).first().click();
      await page.keyboard.type("a");
      await page.locator("[data-composer]").getByText("a", { exact: true }).waitFor();
      await page.keyboard.press("Backspace");
      await card.getByRole("button", { name: "NRT 9:40" }).focus();
      await page.keyboard.press("Enter");
      // What was chosen is booked, also after a look into another chat, and once.
      await lookAway(page);
      await card.getByRole("button", { name: "选择返程航班" }).click();
      await card.getByRole("button", { name: "预订航班" }).click();
      const booked = page.getByRole("article").getByRole("button", { name: "已交给 Bot", disabled: true });
      await booked.waitFor();
      await lookAway(page);
      await booked.waitFor();
    },
    "以 US$364 预订 全日空 往返，NRT 9:40→PVG 12:25 和 PVG 13:35→NRT 17:25，经济舱",
  ],
  [
    "很多航班",
    found("many", {
      kind: "flights",
      items: [flights[0], ...Array(11).fill({ ...flights[1], note: "自己取行李，".repeat(20) })],
    }),
    (card) => card.getByRole("button", { name: "预订航班" }).click(),
    expect.stringContaining("8:00→PVG"),
  ],
  [
    "行程",
    found("trip", {
      kind: "itinerary",
      title: "东京 ⇄ 上海",
      subtitle: "1 位成人",
      items: flights,
      booking: { total: "US$364", validUntil: Date.now() - 1000 },
    }),
    (card) => card.getByRole("button", { name: "重新搜索" }).click(),
    "重新搜一遍 东京 ⇄ 上海（1 位成人） 的票价",
  ],
  [
    "位子",
    found("seat", {
      kind: "places",
      subtitle: "今晚 2 人",
      items: [{ name: "鸟屋", slots: ["18:30", "19:00"] }],
    }),
    (card) => card.getByRole("button", { name: "19:00" }).click(),
    "帮我订「鸟屋」今晚 2 人 19:00 的位子",
  ],
  [
    "换一批",
    found("more", {
      kind: "events",
      items: [{ name: "市集" }],
      more: { label: "换一批", prompt: "都订下来" },
    }),
    async (card, page) => {
      await card.getByText("会替你说「都订下来」").waitFor();
      await card.getByRole("button", { name: "换一批" }).click();
      const events = page.getByRole("article", { name: "活动" });
      await events.getByRole("button", { name: "已发给 Bot", disabled: true }).waitFor();
      // What is only asked for may be asked for again.
      await lookAway(page);
      await events.getByRole("button", { name: "换一批", disabled: false }).waitFor();
    },
    "都订下来",
  ],
  [
    "活动",
    found("pass", { kind: "events", items: [{ name: "市集", date: "12月20日", time: "19:30", pass: true }] }),
    (card) => card.getByRole("button", { name: "获取通行证" }).click(),
    "帮我买「市集」 12月20日 19:30的通行证",
  ],
];

const main = { sessionKey: "agent:main:main", agentId: "main" };

test("what the person answers on a card reaches the Bot word for word, and a password nobody", async () => {
  const shows = new Map(cases.map(([word, messages]) => [word, messages]));
  const template = "https://bots.example/t/weekly";
  shows.set("模板", shown("pub", { kind: "publish", title: "周报助手", published: true, url: template }));
  const hotels = ["河岸", "天际", "车站", "湖边", "山上", "机场"].map((name, index) => ({
    name,
    lat: 31.2 + index * 0.004,
    lon: 121.5 + (index % 2) * 0.03,
    ...(index === 0 && { deal: "直降" }),
  }));
  shows.set("酒店", found("stay", { kind: "hotels", items: hotels }));
  const login = { site: "shop.example", kind: "login" };
  shows.set(
    "账号",
    shown("form1", { ...login, refs: { username: "e1", password: "e2" } }, "ui__secure_form"),
  );
  for (const word of ["再来", "最后"])
    shows.set(word, shown(word, { ...login, refs: { password: "e2" } }, "ui__secure_form"));
  let isReported = false;
  gateway = await startServer({
    answer: (message) => (reply) => {
      reply.write(...(shows.get(message) ?? [said("好")]));
      const end = (ms: number) =>
        reply.at(ms, () => (message === "早报" && !isReported ? end(ms + 50) : reply.end(ms)));
      end(0);
    },
  });
  const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
  const page = await shell.page();
  const errors: Error[] = [];
  page.on("pageerror", (error) => errors.push(error));
  const heard = () =>
    page.evaluate(async (params) => {
      const { messages } = (await halvex.call("chat.history", params)) as { messages: Stored[] };
      return messages.findLast(({ role }) => role === "user")?.content;
    }, main);

  const field = page.getByRole("textbox", { name: "发消息" }).or(page.locator("[contenteditable]")).last();
  const card = page.getByRole("log").locator("[data-row]").last().getByRole("article");
  await field.waitFor();
  for (const [word, , act, hears] of cases) {
    await field.click();
    await page.keyboard.type(word);
    await page.keyboard.press("Enter");
    await act(card, page);
    await expect.poll(heard, { message: word }).toEqual(hears);
  }
  await field.click();
  await page.keyboard.type("模板");
  await page.keyboard.press("Enter");
  await card.getByRole("button", { name: "查看详情" }).click();
  await expect.poll(async () => (await shell.look()).browsed).toEqual([template]);

  // The keyboard goes into the page of hotels, and comes back out to where it was.
  await field.click();
  await page.keyboard.type("酒店");
  await page.keyboard.press("Enter");
  const all = page.getByRole("button", { name: "查看全部 6 个" });
  await all.focus();
  const badge = page.getByRole("button", { name: "优惠：直降" });
  expect(await badge.evaluate((badge: HTMLElement) => badge.offsetTop)).toBe(8);
  for (const leave of [["Tab", "Enter"], ["Escape"]]) {
    await page.keyboard.press("Enter");
    await page.getByRole("heading", { name: "6 家酒店" }).waitFor();
    for (const key of leave) await page.keyboard.press(key);
    await expect.poll(() => all.evaluate((button) => button === document.activeElement)).toBe(true);
  }

  // The list comes back under the pointer, and what lies there is not what was chosen.
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "放大地图" }).click();
  await page.getByRole("button", { name: "车站，·" }).click();
  const row = page.getByRole("article", { name: "酒店" }).getByRole("button", { name: "车站", exact: true });
  await row.waitFor();
  await page.waitForTimeout(500);
  expect(await row.getAttribute("data-picked")).toBe("true");

  // What was begun there outlives the key that leaves the page.
  const question = page.getByRole("textbox", { name: "问问这家酒店" });
  await row.click();
  await question.waitFor();
  await page.keyboard.type("a");
  await expect.poll(() => field.innerText()).toBe("a");
  await page.keyboard.press("Backspace");
  await question.fill("几点能入住");
  await question.press("Escape");
  await row.click();
  expect(await question.inputValue()).toBe("几点能入住");
  await page.getByRole("button", { name: "返回" }).click();
  // Whoever looks for words in the chat sees where they stand.
  await page.getByRole("heading", { name: "6 家酒店" }).waitFor();
  await field.click();
  await page.keyboard.type("/find");
  await page.keyboard.press("Enter");
  await page.getByRole("textbox", { name: "在聊天中查找" }).fill("酒店");
  await expect.poll(() => page.getByRole("heading", { name: "6 家酒店" }).count()).toBe(0);
  await page.keyboard.press("Escape");

  // What is typed into a card is for nobody else, whatever happens meanwhile.
  const say = async (word: string) => {
    await field.click();
    await page.keyboard.type(word);
    await page.keyboard.press("Enter");
  };
  await say("账号");
  await card.getByLabel("用户名").click();
  for (const words of ["linxia", "horse-staple"]) {
    await page.keyboard.type(words);
    await page.keyboard.press("Enter");
  }
  await card.getByText("已填进 shop.example").waitFor();
  await say("再来");
  const password = card.getByLabel("密码");
  const goOn = async () => {
    await page.keyboard.type("horse");
    expect(await field.innerText()).not.toContain("horse");
    await page.keyboard.press("Enter");
  };
  await password.click();
  await page.keyboard.type("horse");
  // A slip of the hand leads to another chat, and the same keys back.
  for (const [key, name] of [
    ["Control+2", "阿衡"],
    ["Control+1", "知夏"],
  ] as const) {
    await page.keyboard.press(key);
    await page.getByRole("textbox", { name: `给 ${name} 发消息` }).waitFor();
    await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("BODY");
    await goOn();
  }
  await say("最后");
  await password.click();
  await page.keyboard.type("horse");
  const later = { ...main, message: "早报", idempotencyKey: "1" };
  await page.evaluate((message) => halvex.call("chat.send", message), later);
  await page.getByRole("button", { name: "停下" }).waitFor();
  await page.keyboard.type("horse");
  isReported = true;
  await page.getByRole("button", { name: "停下" }).waitFor({ state: "detached" });
  const written = page.getByLabel("密码").last();
  await written.evaluate((field) => field.scrollIntoView({ block: "center" }));
  expect(await written.inputValue()).toBe("horsehorse");
  const box = await restingPlace(written);
  await page.mouse.click(box.x + 20, box.y + box.height + 4);
  await goOn();
  for (const agentId of ["main", "analyst"]) {
    const where = { sessionKey: `agent:${agentId}:main`, agentId };
    const told = await page.evaluate((where) => halvex.call("chat.history", where), where);
    expect(JSON.stringify(told)).not.toContain("horse");
  }
  // The card goes while the search lies over it.
  await written.click();
  await page.keyboard.press("Control+k");
  const search = page.getByRole("dialog", { name: "搜索" });
  await search.waitFor();
  const afresh = { key: main.sessionKey, agentId: main.agentId, reason: "new" } as const;
  await page.evaluate((chat) => halvex.call("sessions.reset", chat), afresh);
  await written.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await search.waitFor({ state: "detached" });
  await goOn();
  expect([errors, shell.output]).toEqual([[], ""]);
});

test("a draft goes out once where it is pressed in two windows, and is not told as sent where its message failed", async () => {
  const heard: string[] = [];
  const draft = { kind: "draft", text: "周三见", to: "a@b.cn", subject: "时间", send: "gmail" };
  gateway = await startServer({
    answer: (message) => (reply) => {
      heard.push(message);
      if (message === "草稿") reply.write(...shown("mail", draft));
      reply.end(0);
    },
  });
  const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
  const page = await shell.page();
  await page.getByRole("textbox").last().click();
  await page.keyboard.type("草稿");
  await page.keyboard.press("Enter");
  const card = page.getByRole("article", { name: "草稿" });
  const send = card.getByRole("button", { name: "发送" });
  await send.waitFor();
  const composer = page.locator("[data-composer]");
  await card.getByRole("textbox", { name: "正文" }).click();
  await card.getByRole("button", { name: "拷贝" }).click();
  await page.keyboard.type("shorter, please");
  expect(await composer.innerText()).toContain("shorter, please");
  gateway.switches.trouble({ at: "chat.send", refuse: "forbidden" });
  await send.click({ delay: 500 });
  await page.getByRole("button", { name: "删除", exact: true }).click();
  gateway.switches.calm();

  await page.evaluate(() => halvex.popOut("main"));
  const other = (await shell.page("?solo=main")).getByRole("article", { name: "草稿" });
  gateway.switches.trouble({ at: "halvex.draft.approve", delay: 600_000 });
  await other.getByRole("button", { name: "发送" }).click({ delay: 500 });
  await send.click({ delay: 500 });
  // It is still on its way when they write on.
  await page.keyboard.type("tell me what she says");
  expect(await composer.innerText()).toContain("tell me what she says");
  gateway.switches.calm();
  for (const one of [card, other]) await one.getByText("已交给 Bot 发送").waitFor();
  await page.waitForTimeout(4000);
  expect(heard).toHaveLength(2);
});
