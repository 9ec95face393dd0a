import { resolve } from "node:path";
import type { Locator, Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { pagesOf, restingPlace } from "./pages.ts";

// The chat view in a real browser: what the reader looks at stays where it is.
const pages = pagesOf("chat.tsx");
let page: Page;

beforeEach(async () => {
  page = await pages.renew({ viewport: { width: 900, height: 700 }, reducedMotion: "reduce" });
  await page.goto(pages.address());
  await expect.poll(drawn).toBe(true);
});

const list = "[role=log]:not([aria-hidden] *)";
/** All that is near the reader; the rest may wait until they come there. */
const drawn = () =>
  page.locator(list).evaluate((element) => {
    const { top, bottom, height } = element.getBoundingClientRect();
    const near = Array.from(element.querySelectorAll("[data-part]")).filter((part) => {
      const box = part.getBoundingClientRect();
      return box.bottom > top - 5 * height && box.top < bottom + 5 * height;
    });
    return near.length > 0 && near.every((part) => part.querySelector("[data-row]"));
  });
const scrollTo = async (top: number) => {
  await page.locator(list).evaluate((element, top) => {
    // What moves without a hand, while the page is still being laid out, is not the reader's doing.
    element.dispatchEvent(new WheelEvent("wheel", { deltaY: top - element.scrollTop }));
    element.scrollTo(0, top);
  }, top);
  await frames();
};
const frames = () =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 4; frame++) await new Promise((done) => requestAnimationFrame(done));
  });

/** The line at this part of the list's height, and where it stands. */
const lineAt = (part: number) =>
  page.locator(list).evaluate((element, part) => {
    const { top, height } = element.getBoundingClientRect();
    const lines = Array.from(element.querySelectorAll<HTMLElement>("[data-line]"));
    const line = lines.find((one) => one.getBoundingClientRect().bottom > top + height * part)!;
    return { line: line.dataset.line, top: line.getBoundingClientRect().top };
  }, part);
const middle = () => lineAt(0.5);
type Place = Awaited<ReturnType<typeof middle>>;

const expectPlace = async ({ line, top }: Place, part = 0.5) => {
  const now = await lineAt(part);
  expect(now.line).toBe(line);
  expect(Math.abs(now.top - top)).toBeLessThanOrEqual(1);
};
const atEnd = () =>
  page
    .locator(list)
    .evaluate((element) => element.scrollHeight - element.scrollTop - element.clientHeight < 2);
const toEnd = () => page.getByRole("button", { name: "回到最新" });

test("the reader stays where they are when earlier lines come, pictures load and the width changes", async () => {
  for (const [top, from] of [
    [0, 800],
    [250, 600],
  ] as const) {
    await scrollTo(5000);
    await scrollTo(top);
    await expect.poll(() => page.evaluate(() => chat.page !== undefined)).toBe(true);
    const before = await middle();
    await page.evaluate((from) => {
      chat.page!(chat.talk(from, 200));
      chat.page = undefined;
    }, from);
    await frames();
    await expectPlace(before);
    await page.waitForTimeout(500);
    await expectPlace(before);
  }

  await scrollTo(20_000);
  const { line } = await middle();
  await page.evaluate((line) => {
    const { lines } = chat.store.snapshot();
    const at = lines.a!.findIndex(({ id }) => id === line) - 14;
    chat.store.patch({ lines: { ...lines, a: lines.a!.toSpliced(at, 0, chat.picture("picture")) } });
  }, line);
  await frames();
  const before = await middle();
  const height = () => page.locator("[data-line=picture]").evaluate((one) => one.clientHeight);
  const held = await height();
  await expect.poll(() => page.evaluate(() => chat.files.length)).toBe(1);
  await page.evaluate(() => chat.files[0]!());
  await expect.poll(height).toBeGreaterThan(held);
  await frames();
  await expectPlace(before);

  const first = await lineAt(0);
  await page.setViewportSize({ width: 500, height: 700 });
  await frames();
  await expectPlace(first, 0);
  const { line: read, top: stood } = await middle();
  await page.evaluate(() => chat.store.patch({ link: { phase: "connecting" } }));
  await expect.poll(() => page.getByText("正在连接").isVisible()).toBe(true);
  await frames();
  const { y } = await restingPlace(page.locator(`[data-line=${read}]`));
  expect(Math.abs(y - stood)).toBeLessThanOrEqual(1);
  await page.evaluate(() => chat.store.patch({ link: { phase: "ready" } }));
  await page.setViewportSize({ width: 900, height: 700 });
  await frames();
  await expectPlace(before);
});

test("a search leads to its line, and a quote to its message and back", async () => {
  const shown = (line: string) => expect.poll(() => middle().then(({ line: now }) => now)).toBe(line);
  await page.evaluate(() => chat.store.reveal("a", "line1011"));
  await shown("line1011");
  expect(await page.evaluate(() => chat.store.snapshot().reveal)).toBe(undefined);

  await toEnd().click();
  await expect.poll(atEnd).toBe(true);
  // The last one is at the end, which goes on being followed.
  await page.evaluate(() => chat.store.reveal("a", "line1199"));
  await expect.poll(() => page.evaluate(() => chat.store.snapshot().reveal)).toBe(undefined);
  await frames();
  expect(await toEnd().count()).toBe(0);
  await page.evaluate(() => {
    const quote = "第 941 条。比较…";
    chat.add("a", { id: "answer", role: "user", text: "再查一次", files: [], quote }, ...chat.talk(2000, 8));
    // They take more room than one would think.
    const longer = "\n# 比价".repeat(9);
    const older = chat
      .talk(900, 100)
      .map((line) => ("text" in line ? { ...line, text: line.text + longer } : line));
    const { lines } = chat.store.snapshot();
    chat.store.patch({ lines: { ...lines, a: [...older, ...lines.a!] } });
  });
  await scrollTo((await page.locator(list).evaluate((element) => element.scrollTop)) - 300);
  const before = await middle();
  await page.getByTitle("跳到原消息").click();
  const aside = () =>
    page.locator(list).evaluate((element) => {
      const [room, line] = [element, element.querySelector("[data-line=line941]")!].map((one) =>
        one.getBoundingClientRect(),
      );
      return Math.abs(line!.top + line!.bottom - room!.top - room!.bottom) / 2;
    });
  await expect.poll(aside).toBeLessThan(3);
  await toEnd().click();
  await shown(before.line!);
  await expect.poll(async () => Math.abs((await middle()).top - before.top)).toBeLessThan(1);
});

test("what is typed after a press on the conversation is written", async () => {
  const draft = page.getByRole("textbox");
  await draft.fill("你好");
  await page.mouse.click(450, 300);
  await page.keyboard.type("，请问");
  await page.getByRole("button", { name: "更多" }).last().focus();
  await page.keyboard.type("a");
  const word = page.locator(`${list} [data-line=line1199] p`).first();
  await word.dblclick({ position: { x: 20, y: 8 } });
  expect(await page.evaluate(() => String(getSelection()))).not.toBe("");
  await page.keyboard.type("ok");
  expect(await draft.innerText()).toBe("你好，请问aok");
});

test("the list follows its end, and tells what came while the reader was away", async () => {
  const bot = (id: string, text = "好的。") =>
    page.evaluate(([id, text]) => chat.add("a", { id, role: "bot", text, files: [] }), [id, text] as const);
  await page.evaluate(() => {
    const turn = { steps: [], startedAt: Date.now(), typedAt: Date.now(), seed: 0, text: "" };
    for (let words = 1; words < 60; words++) {
      chat.store.patch({ live: { "agent:a:main": { ...turn, text: "一边想一边写。\n\n".repeat(words) } } });
    }
  });
  await frames();
  expect(await atEnd()).toBe(true);

  await page.evaluate(() => {
    const words = () => {
      const [[key, turn] = []] = Object.entries(chat.store.snapshot().live);
      if (!key || !turn) return;
      chat.store.patch({ live: { [key]: { ...turn, text: `${turn.text}再想一想。\n\n` } } });
      requestAnimationFrame(words);
    };
    words();
  });
  // A finger that rests on the list leads nowhere.
  await page.locator(list).evaluate(async (element) => {
    for (let frame = 0; frame < 20; frame++) {
      element.dispatchEvent(new Event("touchmove"));
      await new Promise(requestAnimationFrame);
    }
  });
  await expect.poll(atEnd).toBe(true);
  // A wheel's small steps add up, whatever comes between them.
  await page.locator(list).evaluate(async (element) => {
    for (let notch = 0; notch < 5; notch++) {
      const { scrollHeight } = element;
      element.dispatchEvent(new WheelEvent("wheel", { deltaY: -60 }));
      element.scrollBy(0, -60);
      while (element.scrollHeight === scrollHeight) await new Promise(requestAnimationFrame);
    }
  });
  await toEnd().waitFor();
  const top = () => page.locator(list).evaluate((element) => element.scrollTop);
  // What is drawn above in advance may be higher or lower than it was taken for; the reader sees nothing of that.
  const seen = () =>
    page
      .locator(`${list} [data-line]`)
      .last()
      .evaluate((line) => line.getBoundingClientRect().top);
  const reading = await seen();
  await page.waitForTimeout(500);
  expect(Math.abs((await seen()) - reading)).toBeLessThanOrEqual(1);
  await toEnd().click();
  await expect.poll(atEnd).toBe(true);
  await page.evaluate(() => chat.store.patch({ live: {} }));
  await page.setViewportSize({ width: 600, height: 500 });
  await bot("n1");
  await expect.poll(atEnd).toBe(true);

  await scrollTo((await top()) - 600);
  await expect.poll(() => toEnd().count()).toBe(1);
  await page.evaluate(() => chat.page?.(chat.talk(0, 50)));
  await bot("n2");
  await bot("n3");
  await page.evaluate(() => chat.add("a", { id: "n4", role: "user", text: "嗯", files: [] }));
  await expect.poll(() => toEnd().textContent()).toBe("2 条新消息");
  // Who gives an emoji to an old message doesn't look at the end, where it says that this has failed.
  await page.evaluate(() => chat.store.fault("a", "表情没点上：还没连上云电脑"));
  await expect.poll(() => toEnd().textContent()).toBe("表情没点上：还没连上云电脑");
  await toEnd().click();
  await expect.poll(atEnd).toBe(true);
  expect(await toEnd().count()).toBe(0);
  await scrollTo((await top()) - 600);
  await expect.poll(() => toEnd().textContent()).toBe("");

  // So it is when what they had yet to read goes, and when an early message is rewritten.
  for (const last of [-20, 2]) {
    await scrollTo((await top()) - 600);
    await expect.poll(() => toEnd().count()).toBe(1);
    await page.evaluate(
      (last) => chat.store.patch(({ lines }) => ({ lines: { ...lines, a: lines.a!.slice(0, last) } })),
      last,
    );
    await expect.poll(() => toEnd().count()).toBe(0);
  }
});

test("a page that comes after the reader went to another chat changes nothing there", async () => {
  await scrollTo(3000);
  await scrollTo(100);
  await expect.poll(() => page.evaluate(() => chat.page !== undefined)).toBe(true);
  const left = await middle();
  await page.evaluate(() => chat.store.patch({ selection: "b" }));
  await page.locator(`${list} [data-line=line59]`).waitFor();
  await expect.poll(drawn).toBe(true);
  await scrollTo(500);
  const before = await middle();
  await page.evaluate(() => chat.page!(chat.talk(800, 200)));
  await page.waitForTimeout(500);
  await expectPlace(before);
  expect(await page.locator("[role=log]").count()).toBe(1);

  await page.evaluate(() => chat.store.patch({ selection: "a" }));
  await frames();
  await expectPlace(left);
});

test("files that wait to be sent stay while messages are being chosen", async () => {
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["一"], "说明.txt", { type: "text/plain" }));
    for (const name of ["dragenter", "drop"]) {
      const event = new DragEvent(name, { bubbles: true, cancelable: true, dataTransfer });
      document.querySelector("[role=log]")!.dispatchEvent(event);
    }
  });
  const file = page.getByText("说明.txt");
  await expect.poll(() => file.isVisible()).toBe(true);
  await page.getByRole("textbox").click();
  await page.keyboard.type("/select");
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByText("点消息选择").isVisible()).toBe(true);
  expect(await file.isVisible()).toBe(false);
  await page.getByRole("button", { name: "取消" }).click();
  await expect.poll(() => file.isVisible()).toBe(true);
});

test("files fall into the draft, however many, and Enter sends them", async () => {
  const input = await page.context().newCDPSession(page);
  const data = { items: [], files: Array(40).fill(import.meta.filename), dragOperationsMask: 1 };
  const drag = (type: "dragEnter" | "dragOver" | "dragCancel" | "drop", x: number) =>
    input.send("Input.dispatchDragEvent", { type, x, y: 300, data });
  const cover = page.getByText("松开即可附加");

  // What the pointer was over goes away, as a reply does when it is done.
  await page.evaluate(() => {
    const reply = Object.assign(document.createElement("p"), { id: "reply" });
    reply.style.cssText = "position: absolute; inset: 0";
    document.querySelector("main")!.append(reply);
  });
  await drag("dragEnter", 450);
  await drag("dragOver", 450);
  await expect.poll(() => cover.count()).toBe(1);
  await page.evaluate(() => document.querySelector("#reply")!.remove());
  await drag("dragCancel", 450);
  await page.mouse.move(460, 300);
  await expect.poll(() => cover.count()).toBe(0);

  await page.getByRole("button", { name: "更多" }).last().focus();
  for (const type of ["dragEnter", "dragOver", "drop"] as const) await drag(type, 450);
  await expect.poll(() => page.getByRole("button", { name: /^去掉/ }).count()).toBe(40);
  const { y, height } = await restingPlace(page.getByRole("button", { name: "发送", exact: true }));
  expect(y + height).toBeLessThan(700);
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByRole("button", { name: /^去掉/ }).count()).toBe(0);

  // Over an open file, too, they are seen there; a dialog about something else has none of them.
  const dialog = page.getByRole("dialog");
  await page
    .getByRole("button", { name: /^chat\.test\.ts/ })
    .last()
    .click();
  await restingPlace(page.getByRole("dialog", { name: "chat.test.ts" }));
  for (const type of ["dragEnter", "dragOver", "drop"] as const) await drag(type, 450);
  await expect.poll(() => page.getByRole("button", { name: /^去掉/ }).count()).toBe(40);
  expect(await dialog.count()).toBe(0);
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByRole("button", { name: /^去掉/ }).count()).toBe(0);

  data.files = [resolve("resources/icon.png")];
  for (const type of ["dragEnter", "dragOver", "drop"] as const) await drag(type, 450);
  await page.getByRole("button", { name: /^去掉/ }).waitFor();
  await page.keyboard.press("Enter");
  await page.locator("[data-line] img").last().click();
  await restingPlace(page.getByRole("dialog", { name: "媒体预览" }));
  await drag("dragEnter", 450);
  await drag("dragOver", 450);
  await cover.waitFor();
  await drag("drop", 450);
  await page.getByRole("button", { name: /^去掉/ }).click();
  await page.getByText("第 1199 条").click({ button: "right" });
  await page.getByRole("menuitem", { name: "在线程里回复" }).click();
  await restingPlace(page.getByRole("dialog", { name: "在线程里回复" }));
  for (const type of ["dragEnter", "dragOver", "drop"] as const) await drag(type, 450);
  await dialog.getByRole("alert").waitFor();
  expect(await page.locator("[aria-label^=去掉]").count()).toBe(0);
});

test("a chat is found as it was left, unless something waits at its end", async () => {
  const go = async (selection: string) => {
    await page.evaluate((selection) => chat.store.select(selection), selection);
    await frames();
  };
  /** Lines that are still being drawn push a list that nobody's hand has moved back to its end. */
  const away = () =>
    expect
      .poll(async () => {
        await scrollTo(3000);
        return toEnd().count();
      })
      .toBe(1);
  await away();
  const left = await middle();
  await go("b");
  await go("a");
  await expectPlace(left);

  await page.evaluate(() =>
    chat.store.patch({ approvals: [{ id: "1", sessionKey: "agent:a:main", title: "运行命令" } as never] }),
  );
  await expect.poll(atEnd).toBe(true);
  expect(await toEnd().count()).toBe(0);

  await away();
  await go("b");
  await page.evaluate(() => chat.add("a", { id: "news", role: "bot", text: "查到了。", files: [] }));
  await go("a");
  expect(await atEnd()).toBe(true);
  expect(await page.getByText("新消息").count()).toBe(1);

  // Its oldest pages were let go meanwhile.
  await away();
  await go("b");
  await page.evaluate(() => {
    const { lines } = chat.store.snapshot();
    chat.store.patch({ lines: { ...lines, a: lines.a!.slice(-50) } });
  });
  await go("a");
  expect(await atEnd()).toBe(true);
});

test("nothing of a chat that the reader has left stays in memory", async () => {
  const text = ["```", "npm test", "```", "", "| 出发 | 到达 |", "|---|---|", "| 上海 | 东京 |"].join("\n");
  await page.evaluate((text) => chat.add("a", { id: "wide", role: "bot", text, files: [] }), text);
  await page.locator("[data-line=wide] table").waitFor();
  const line = await page.evaluateHandle(() => new WeakRef(document.querySelector("[data-line=wide]")!));
  await page.evaluate(() => chat.store.patch({ selection: "b" }));
  // What was drawn last goes with the next drawing.
  await page.evaluate(() => chat.store.patch(({ bots }) => ({ bots: bots.map((bot) => ({ ...bot })) })));
  const stays = async () => {
    await page.requestGC();
    return line.evaluate((line) => line.deref() !== undefined);
  };
  await expect.poll(stays).toBe(false);
});

test("a formula nested so deep that it would end the page is shown as it is written", async () => {
  await page.evaluate(() => {
    const { lines } = chat.store.snapshot();
    const text = `$$${"\\sqrt{".repeat(400)}1${"}".repeat(400)}$$`;
    const line = { id: "deep", role: "bot" as const, text, files: [] };
    chat.store.patch({ lines: { ...lines, a: [...lines.a!, line] } });
  });
  await scrollTo(1e6);
  await expect.poll(() => page.locator("[data-line=deep]").textContent()).toMatch(/^(?:\\sqrt\{){400}1/);
});

test("no press allows what has just come, or moved to where the press was meant for something else", async () => {
  const ask = (...ids: string[]) => page.evaluate((ids) => chat.ask(...ids), ids);
  /** Asks, and at once presses what stands there or has the focus: from outside the page that could come too late. */
  const pressAtOnce = (ids: string[], at?: { x: number; y: number }) =>
    page.evaluate(
      async ([ids, at]) => {
        chat.ask(...ids);
        // A disabled button loses the focus once it is drawn.
        for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
        const met = at ? document.elementFromPoint(at.x, at.y) : document.activeElement;
        const button = met!.closest("button")!;
        const { textContent } = button;
        button.click();
        return textContent;
      },
      [ids, at] as const,
    );
  const waiting = () => page.evaluate(() => chat.store.snapshot().approvals.map(({ id }) => id));
  const button = (name: string) => page.getByRole("button", { name, exact: true }).last();
  const all = button("全部允许一次（2 项）");
  const settled = (one = button("允许一次")) => expect.poll(() => one.isEnabled()).toBe(true);

  // The first card of all is drawn under a pointer that rests there, and yet seen whole.
  await page.mouse.move(300, 560);
  await ask("rm -r ~", "ls");
  await settled();
  const { x, y } = await restingPlace(button("允许一次"));
  expect(y).toBeLessThan((await restingPlace(page.getByRole("textbox"))).y);
  await page.mouse.move(x + 20, y + 10);
  expect(await pressAtOnce(["rm -r ~"], { x: x + 20, y: y + 10 })).toBe("允许一次");
  expect(await waiting()).toEqual(["rm -r ~"]);
  // Whoever presses too early goes on pressing, faster than a click of its own.
  const pressOn = async () => {
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    return waiting();
  };
  await expect.poll(pressOn).toEqual([]);

  await ask("ls", "pwd");
  await settled(all);
  await all.focus();
  // Whoever works with the keys stays where they are.
  expect(await pressAtOnce(["ls", "pwd", "rm -r ~"])).toBe("全部允许一次（3 项）");
  expect(await waiting()).toEqual(["ls", "pwd", "rm -r ~"]);
  await ask("ls", "pwd");
  await all.click();
  expect(await waiting()).toEqual([]);

  // Of a flood nobody allows more than is there to be seen.
  const crowd = Array.from({ length: 25 }, (_, at) => `ls ${at}`);
  await ask(...crowd.slice(1));
  const first = page.getByText("ls 1", { exact: true });
  await first.scrollIntoViewIfNeeded();
  const { y: height } = await restingPlace(first);
  // Whoever looks at one of them is not led away by the next.
  await ask(...crowd.slice(1), crowd[0]!);
  await page.getByText("还有 5 项").waitFor();
  expect((await restingPlace(first)).y).toBe(height);
  await settled(button("全部允许一次（20 项）"));
  await button("全部允许一次（20 项）").click();
  expect(await waiting()).toEqual([...crowd.slice(21), crowd[0]]);
  await ask();

  // A second press for what stood there before meets a mail that could go out, or a skill to take in.
  const mail = {
    kind: "draft",
    send: "gmail",
    to: "a@b.cn",
    via: "",
    subject: "",
    text: "钱在这里",
  } as const;
  const skill = { kind: "skill", name: "理票据", note: "" } as const;
  for (const [card, name] of [
    [mail, "发送"],
    [skill, "收下"],
  ] as const) {
    await page.evaluate(
      ([card, name]) => {
        const watch = new MutationObserver(() => {
          const send = [...document.querySelectorAll("button")].find((one) => one.textContent === name);
          if (!send) return;
          watch.disconnect();
          send.click();
        });
        watch.observe(document.body, { childList: true, subtree: true });
        chat.add("a", { id: name, role: "card", card });
      },
      [card, name] as const,
    );
    await settled(page.getByRole("article").getByRole("button", { name, exact: true }));
  }
});

test("who asks to use an app is named, also by a card that stands in another Bot's chat", async () => {
  await page.evaluate(() => {
    const access = { apps: [{ id: "notes", name: "备忘录" }], history: false };
    const card = {
      command: "screen.observe",
      category: "screen",
      title: "",
      access,
      expiresAt: Date.now() + 6e5,
    };
    const nobodys = { ...card, id: "2" };
    chat.store.patch({ approvals: [{ ...card, id: "1", sessionKey: "agent:unlisted:main" }, nobodys] });
  });
  for (const who of ["unlisted", "Bot"])
    await page.getByRole("heading", { name: `允许 ${who} 使用这些 App 吗？` }).waitFor();
  // A Bot may be called 「知夏不」.
  expect(await page.getByText(/^Bot 会在后台读这些 App 的窗口/).count()).toBe(2);
  // Escape refuses it, once it has been seen.
  const refuse = page.getByRole("button", { name: "拒绝" }).and(page.locator(":not([aria-disabled])"));
  await refuse.first().waitFor();
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.keyboard.press("Escape");
  await expect.poll(() => page.evaluate(() => chat.store.snapshot().approvals.length)).toBe(1);

  // Of several the keys are for the first. Where that is out of sight, they bring it back before they allow anything.
  await page.evaluate(() =>
    chat.store.patch(({ approvals: [card] }) => ({
      approvals: ["a", "b", "c", "d"].map((id) => ({ ...card!, id })),
    })),
  );
  const first = page.locator("[data-access]").first();
  const inView = (card: Locator) => card.evaluate((card) => card.getBoundingClientRect().top > 0);
  const allow = first.getByRole("button", { name: "允许" }).and(page.locator(":not([aria-disabled])"));
  await allow.waitFor();
  await expect.poll(() => inView(first)).toBe(false);
  await page.keyboard.press("Control+Enter");
  await expect.poll(() => inView(first)).toBe(true);
  const waiting = () =>
    page.evaluate(() =>
      chat.store
        .snapshot()
        .approvals.map(({ id }) => id)
        .join(""),
    );
  expect(await waiting()).toBe("abcd");
  await allow.waitFor();
  await page.keyboard.press("Control+Enter");
  await expect.poll(waiting).toBe("bcd");
});

test("a room tells which member waits for the person, and which has waited in vain until they look there", async () => {
  await page.evaluate(() => {
    const { store, talk } = chat;
    const card = { id: "1", command: "shell.run", category: "shell", title: "运行命令" };
    const sessionKey = "agent:b:group-g";
    const room = { id: "room:g", name: "小组", look: store.snapshot().bots[0]!.look, members: ["a", "b"] };
    store.patch(({ bots, lines }) => ({
      bots: [...bots, { ...room, room: true }],
      selection: room.id,
      lines: { ...lines, [room.id]: talk(0, 2) },
      loaded: { [room.id]: true },
      approvals: [{ ...card, sessionKey, expiresAt: Date.now() + 6e5 }],
      trails: [{ ...card, sessionKey, outcome: "missed", at: Date.now() }],
    }));
  });
  const member = (words: string) => page.getByRole("button", { name: `B ${words}` });
  await member("正在等你批准").waitFor();
  await page.evaluate(() => chat.store.patch({ approvals: [], missed: { b: "运行命令" } }));
  await member("没等到你批准").click();
  await page.evaluate(() => chat.store.select("room:g"));
  await page.getByRole("textbox", { name: "给 小组 发消息" }).waitFor();
  expect(await member("没等到你批准").count()).toBe(0);
});

test("what a Bot does is told calmly", async () => {
  await page.clock.install();
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000));
  /** The page has drawn all that is due: its clock stands still, and by messages to itself it takes its turns. */
  const settled = () =>
    page.evaluate(async () => {
      const { port1, port2 } = new MessageChannel();
      for (let turn = 0; turn < 20; turn++)
        await new Promise((done) => {
          port1.onmessage = done;
          port2.postMessage(0);
        });
    });
  const told = async (ms: number) => {
    await settled();
    await page.clock.runFor(ms);
    await settled();
    return page.locator(`${list} [data-kind]`).innerText();
  };
  const does = (status: string, before = 0) =>
    page.evaluate(
      ([status, before]) => {
        const turn = { text: "", steps: [], startedAt: 0, seed: 0 };
        const live = { "agent:a:main": { ...turn, status, statusAt: Date.now() - before } };
        chat.store.patch({ live });
      },
      [status, before] as const,
    );
  await does("查资料");
  expect(await told(900)).toBe("正在查资料");
  await does("比价格");
  expect(await told(100)).toBe("正在比价格");
  await does("翻网页");
  expect(await told(200)).toBe("正在比价格");
  await does("写总结");
  expect(await told(400)).toBe("正在比价格");
  expect(await told(200)).toBe("正在写总结");
  await does("写总结", 59_500);
  expect(await told(400)).toBe("正在写总结");
  expect(await told(200)).toMatch(/^正在写总结\s*· 1 分钟$/);
});

test("a message's first reaction arrives and its last one leaves before the reader's eyes", async () => {
  await page.emulateMedia({ reducedMotion: "no-preference" });
  /** Answers how it begins, which is soon over. */
  const react = (emoji?: string) =>
    page.evaluate(async (emoji) => {
      const line = chat.store.snapshot().lines.a!.findLast(({ role }) => role === "bot")!;
      chat.store.react("a", line, emoji);
      await new Promise(requestAnimationFrame);
      return document.querySelector<HTMLElement>("[data-phase]")?.dataset.phase;
    }, emoji);
  const phase = () => page.evaluate(() => document.querySelector<HTMLElement>("[data-phase]")?.dataset.phase);
  expect(await react("👍")).toBe("pop");
  await expect.poll(phase).toBe("idle");
  expect(await react()).toBe("exit");
  await expect.poll(phase).toBe(undefined);
});

/** Begins a command of the chat. */
const command = async (name: string) => {
  await page.getByRole("textbox").last().click();
  await page.keyboard.type(`/${name}`);
  await page.keyboard.press("Enter");
};
const line = (id: string) => page.locator(`${list} [data-line=${id}]`);

test("who listens hears an answer with the question under it, and nothing of what was there", async () => {
  const heard = () => page.locator(`${list} ~ [role=status]`).last().textContent();
  expect(await heard()).toBe("");
  await page.evaluate(() => {
    const ask = { question: "约哪天？", options: [{ label: "周二" }] };
    const told = { id: "told", role: "bot" as const, text: "有**两个**时间。", files: [] };
    chat.add("a", told, { id: "asked", role: "ask", ask } as never);
  });
  await expect.poll(heard).toBe("有两个时间。\n约哪天？");
});

test("Tab leads from above and from below to the messages in view", async () => {
  await scrollTo(5000);
  const before = await middle();
  for (const [from, key] of [
    [page.getByRole("button", { name: "更多" }).first(), "Tab"],
    [toEnd(), "Shift+Tab"],
  ] as const) {
    await from.focus();
    await page.keyboard.press(key);
    expect(await page.locator("[data-line]:focus-within").count()).toBe(1);
    await frames();
    await expectPlace(before);
  }
});

test("Tab leads from the last control on to the first", async () => {
  await page.getByRole("button", { name: "听写" }).focus();
  // The browser itself comes in between.
  for (let press = 0; press < 2; press++) await page.keyboard.press("Tab");
  expect(await page.locator("header :focus").count()).toBe(1);
});

test("keys that are held lead past no message, and turn as many pages as they say", async () => {
  await page.evaluate(() => {
    chat.store.patch(({ lines }) => ({ lines: { ...lines, a: [...chat.talk(400, 600), ...lines.a!] } }));
    chat.store.reveal("a", "line700");
  });
  await expect.poll(() => middle().then(({ line }) => line)).toBe("line700");
  await command("select");
  await line("line700").click();
  const passed = await page.evaluate(async () => {
    const ids: (string | undefined)[] = [];
    for (let press = 0; press < 80; press++) {
      const key = new KeyboardEvent("keydown", { key: "ArrowUp", bubbles: true, cancelable: true });
      document.activeElement!.dispatchEvent(key);
      ids.push((document.activeElement as HTMLElement).dataset.line);
      await undefined;
    }
    return ids;
  });
  expect(passed).toEqual(Array.from({ length: 80 }, (_, index) => `line${699 - index}`));
  await page.keyboard.press("Escape");

  await page.emulateMedia({ reducedMotion: "no-preference" });
  const box = page.locator(list);
  const from = await box.evaluate((element) => element.scrollTop);
  await page.getByRole("textbox").first().focus();
  for (let press = 0; press < 5; press++) await page.keyboard.press("PageDown");
  const pages = () =>
    box.evaluate((element, from) => (element.scrollTop - from) / element.clientHeight, from);
  await expect.poll(pages).toBeGreaterThan(4.4);
});

test("forty chosen messages go to another Bot with their picture, and what is deleted can come back", async () => {
  await page.evaluate(() => chat.add("a", chat.picture("picture")));
  await command("select");
  await line("picture").click();
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Space");
  await line("line1162").click({ modifiers: ["Shift"] });
  await page.keyboard.press("Shift+ArrowUp");
  await expect.poll(() => page.getByText("已选 40 条").count()).toBe(1);
  expect(await page.locator("[data-chosen]").count()).toBe(40);
  for (const key of ["Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await page.getByRole("menuitem", { name: "B" }).click();
  await expect.poll(() => page.evaluate(() => chat.files.length)).toBeGreaterThan(0);
  await page.evaluate(() => chat.files.forEach((answer) => void answer()));
  await expect.poll(() => page.getByRole("button", { name: "去掉 图.png" }).count()).toBe(1);
  const draft = await page.evaluate(() => chat.store.snapshot().drafts.b!);
  expect(draft.match(/^(?:A|我（对「A」说）)：$/gm)).toHaveLength(40);
  expect(draft).toMatch(/^A：\n> 第 1161 条。/);

  const last = () => line("line59").count();
  await line("line59").click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除" }).click();
  await expect.poll(last).toBe(0);
  await page.getByRole("button", { name: "撤销" }).click();
  await expect.poll(last).toBe(1);
});

test("words are found as they are typed, the newest first", async () => {
  await command("find");
  await page.keyboard.type("第 10");
  const bar = page.getByRole("search");
  const marked = () => page.locator(`${list} [data-match]`).getAttribute("data-line");
  await expect.poll(() => bar.innerText()).toContain("100/100");
  await expect.poll(marked).toBe("line1099");
  await page.keyboard.press("Enter");
  await expect.poll(marked).toBe("line1098");
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.press("Shift+Enter");
  await expect.poll(marked).toBe("line1000");
  await expect.poll(() => middle().then(({ top }) => top > 0)).toBe(true);
  // Where it is partly bold, far down in a long answer.
  await page.evaluate(() => {
    const text = `${"一步一步来。\n\n".repeat(80)}**重要**通知：周五停电。`;
    chat.add("a", { id: "long", role: "bot", text, files: [] });
  });
  await bar.getByRole("textbox").fill("重要通知");
  await expect.poll(marked).toBe("long");
  const word = page.getByText("重要", { exact: true });
  const inView = async () => {
    const y = (await word.boundingBox())?.y ?? -1;
    return y > 0 && y < 700;
  };
  await expect.poll(inView).toBe(true);
  await page.keyboard.press("Escape");
  await expect.poll(() => bar.count()).toBe(0);
  expect(await page.locator("[data-match]").count()).toBe(0);
  expect(await page.evaluate(() => document.activeElement?.role)).toBe("textbox");
});

test("all that is marked is copied, also what nobody has looked at yet", async () => {
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  const copied = await page.evaluate(async (list) => {
    chat.store.patch(({ lines }) => ({ lines: { ...lines, a: [...chat.talk(400, 600), ...lines.a!] } }));
    await new Promise(requestAnimationFrame);
    getSelection()!.selectAllChildren(document.querySelector(list)!);
    document.execCommand("copy");
    return navigator.clipboard.readText();
  }, list);
  expect(copied.match(/^第 \d+ 条/gm)).toHaveLength(800);
});

test("a message that is pulled aside is answered, and selected words are quoted", async () => {
  const pull = (by: number) =>
    line("line1199").evaluate(async (row, by) => {
      for (const deltaX of [by / 2, by / 2])
        row.dispatchEvent(new WheelEvent("wheel", { deltaX, bubbles: true }));
    }, by);
  const answered = () => page.evaluate(() => chat.store.snapshot().replying.a?.id);
  await pull(-54);
  await page.waitForTimeout(300);
  expect(await answered()).toBe(undefined);
  await pull(-56);
  await expect.poll(answered).toBe("line1199");

  await line("line1199")
    .locator("p")
    .first()
    .dblclick({ position: { x: 20, y: 8 } });
  await expect.poll(() => page.getByRole("button", { name: "添加到聊天" }).isVisible()).toBe(true);
  await page.keyboard.press("Control+l");
  await expect.poll(() => page.evaluate(() => chat.store.snapshot().drafts.a)).toMatch(/^> \S+\n\n$/);
});
