import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import type {} from "../src/renderer/ui/composer/specimen.tsx";
import type { DictationEvent } from "../src/shared/records.ts";
import { inputMethod, pagesOf, restingPlace } from "./pages.ts";

// The composer with real keys, an input method and the clipboard.
const pages = pagesOf("composer.html");
let page: Page;
let compose: Awaited<ReturnType<typeof inputMethod>>;

beforeEach(async () => {
  page = await pages.renew({ viewport: { width: 800, height: 600 }, reducedMotion: "reduce" });
  compose = await inputMethod(page);
  await page.goto(pages.address());
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe("textbox");
});

/** The microphone of a test that speaks. */
declare const heard: { stopped: number; say(text: string, type?: "final"): void };

const draft = () => page.evaluate(() => composer.store.snapshot().drafts.main ?? "");
const write = (text: string) => page.evaluate((text) => composer.store.draft("main", text), text);
const sent = () => page.evaluate(() => composer.sent);
const type = (text: string) => page.keyboard.type(text);

async function keys(...names: string[]): Promise<void> {
  for (const name of names) await page.keyboard.press(name);
}

const drop = () =>
  page.evaluate(() => {
    const files = [new File(["x"], "a.txt")];
    dispatchEvent(new CustomEvent("halvex:drop-files", { detail: { bot: "main", files } }));
  });

/** What the field shows, names in brackets and quotes in corners. */
const shown = () =>
  page.getByRole("textbox").evaluate((field) =>
    Array.from(field.querySelectorAll(":scope > div > div"), (row) =>
      Array.from(row.childNodes, (node) => {
        const kind = (node as HTMLElement).dataset?.kind;
        return kind
          ? kind === "quote"
            ? `「${node.textContent}」`
            : `[${node.textContent}]`
          : node.textContent;
      }).join(""),
    ).join("\n"),
  );

test("an input method writes anywhere in a draft, and its keys are its own", async () => {
  // The browser clears away what is left empty around a text that is called off.
  for (const before of ["一\n", ""]) {
    await write(before);
    await compose("ni", "");
    await type("您");
    expect([await draft(), await shown()]).toEqual([`${before}您`, `${before}您`]);
  }
  await keys("Backspace");

  for (const [back, whole] of [
    [["没发出去的\n\nni"], "没发出去的\n\n你"],
    // It had arrived after all.
    [["没发出去的\n\nni", "ni"], "你"],
  ] as const) {
    await compose("ni");
    for (const text of back) await write(text);
    await compose("", "你");
    expect([await draft(), await shown()]).toEqual([whole, whole]);
    await write("");
  }

  await compose("ni", "你");
  await compose("hao", "好");
  await keys("Shift+Enter");
  await compose("ma", "吗");
  expect(await draft()).toBe("你好\n吗");

  await keys("Shift+ArrowUp");
  await compose("xi", "嘻");
  expect(await draft()).toBe("你嘻");
  await keys("Control+z");
  expect(await draft()).toBe("你好\n吗");

  await write("> 引用\n\n");
  await keys("Shift+ArrowLeft");
  await compose("yong", "用");
  expect([await draft(), await shown()]).toEqual(["> 引用\n\n用", "「“引用”」\n用"]);

  await write("> 引用");
  await keys("ArrowUp", "Home");
  await compose("qian", "前");
  await keys("ArrowDown", "End", "ArrowRight");
  await compose("hou", "后");
  expect(await draft()).toBe("前\n> 引用\n\n后");

  await write("");
  await type("@");
  await compose("xiao");
  const field = page.getByRole("textbox");
  await field.dispatchEvent("keydown", { key: "Enter", keyCode: 229 });
  await field.dispatchEvent("keydown", { key: "Enter", isComposing: true });
  expect(await sent()).toEqual([]);
  await write("听写来的话");
  await compose("", "小");
  expect(await draft()).toBe("听写来的话小");

  await compose("ma");
  await page.getByRole("button", { name: "发送" }).click();
  await type("好");
  expect([await sent(), await shown()]).toEqual([[["main", "听写来的话小ma", []]], "好"]);

  await keys("Control+a");
  await compose("/ex");
  await page.getByRole("option").click();
  expect(await shown()).toBe("");
});

test("names and quotes are single characters that read back as they were written", async () => {
  await type("问a@");
  await expect.poll(() => page.getByRole("option").count()).toBe(0);
  await keys("Backspace", "Backspace");
  await type("问@");
  await expect.poll(() => page.getByRole("option").count()).toBeGreaterThan(2);
  await type(" @");
  await expect.poll(() => page.getByRole("option").count()).toBeGreaterThan(2);
  await keys("ArrowDown", "Enter");
  await type("@");
  await keys("Enter");
  await type("这个");
  expect([await draft(), await shown()]).toEqual(["问问@ @小满 @阿衡 这个", "问问@ [小满] [阿衡] 这个"]);

  await page.evaluate(() => {
    dispatchEvent(new CustomEvent("halvex:quote", { detail: { bot: "other", text: "别处" } }));
    dispatchEvent(new CustomEvent("halvex:quote", { detail: { bot: "main", text: "一\n\n<b>二</b>" } }));
  });
  await type("好");
  const whole = "问问@ @小满 @阿衡 这个\n> 一\n>\n> <b>二</b>\n\n好";
  expect([await draft(), await shown()]).toEqual([whole, "问问@ [小满] [阿衡] 这个\n「“一 <b>二</b>”」\n好"]);

  await keys("Backspace", "Backspace", "Backspace");
  expect(await draft()).toBe("问问@ @小满 @阿衡 这个");
  await keys("Home", "ArrowRight", "ArrowRight", "ArrowRight", "ArrowRight", "Delete", "a", "b");
  expect(await draft()).toBe("问问@ ab @阿衡 这个");
  await keys("Control+z", "Control+z", "Control+z", "Control+z", "Control+z");
  expect([await draft(), await shown()]).toEqual([whole, "问问@ [小满] [阿衡] 这个\n「“一 <b>二</b>”」\n好"]);

  // Dictation and the like type as the browser does.
  await page.evaluate(() => document.execCommand("insertText", false, "吗\n呢"));
  expect(await draft()).toBe(`${whole}吗\n呢`);
  await keys("Backspace", "Backspace", "Backspace");

  await keys("Control+a", "Control+b", "Control+x");
  expect(await draft()).toBe("");
  await keys("Control+v");
  expect([await draft(), await shown()]).toEqual([whole, "问问@ [小满] [阿衡] 这个\n「“一 <b>二</b>”」\n好"]);

  await type("@小");
  await page.getByRole("option").waitFor();
  await page.getByRole("button", { name: "发送" }).click();
  await expect.poll(() => page.getByRole("option").count()).toBe(0);
});

test("the keys and the mouse reach every place around names", async () => {
  await write("一@小满\n@阿衡\n二");
  await keys("Control+Home", "End", "a", "Backspace", "ArrowDown", "b", "Home", "c", "ArrowDown", "d");
  expect(await shown()).toBe("一[小满]\nc[阿衡]b\n二d");

  const name = page.locator("[data-kind=bot]").first();
  await name.click();
  await name.dragTo(page.getByText("二d"), { targetPosition: { x: 1, y: 10 } });
  const dragged = ["一\nc@阿衡b\n@小满二d", "一\nc[阿衡]b\n[小满]二d"];
  expect([await draft(), await shown()]).toEqual(dragged);
  await keys("Control+z");
  expect(await shown()).toBe("一[小满]\nc[阿衡]b\n二d");
  await keys("Control+Shift+z");
  expect([await draft(), await shown()]).toEqual(dragged);
});

test("pasted text is plain, pasted files go along, and long drafts are edited where they are not in view", async () => {
  const paste = (data: Record<string, string>, file?: string) =>
    page.evaluate(
      ([data, file]) => {
        const clipboardData = new DataTransfer();
        for (const [kind, text] of Object.entries(data)) clipboardData.setData(kind, text);
        if (file) clipboardData.items.add(new File(["x"], file, { type: "image/png" }));
        const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
        document.activeElement?.dispatchEvent(event);
      },
      [data, file] as const,
    );
  await paste({ "text/plain": "一\r\n\r\n二", "text/html": "<b>一</b>" }, "table.png");
  expect(await draft()).toBe("一\n\n二");
  const heights = await page
    .locator("[role=textbox] > div > div")
    .evaluateAll((rows) => rows.map((row) => row.clientHeight));
  expect(new Set(heights).size).toBe(1);
  await paste({ "text/plain": "cat.png" }, "cat.png");
  await expect.poll(() => page.getByRole("button", { name: "去掉 cat.png" }).count()).toBe(1);
  expect(await draft()).toBe("一\n\n二");

  // Nothing of what a web page lays on the clipboard is folded or out of sight.
  await keys("Control+a");
  await paste({ "text/plain": "> 一\n\n二\u{e0061}", "application/x-halvex-draft": "> 三\n\n二" });
  expect([await draft(), await shown()]).toEqual(["> 一\n\n二", "> 一\n\n二"]);

  await keys("Control+a");
  const lines = Array.from({ length: 1000 }, (_, index) => `L${index}`);
  await paste({ "text/plain": lines.join("\n") });
  expect((await draft()).split("\n")).toEqual(lines);
  await page.getByRole("textbox").evaluate((field) => {
    const row = field.querySelectorAll(":scope > div > div")[499]!.firstChild!;
    getSelection()?.collapse(row, row.textContent!.length);
    field.scrollTop = 0;
  });
  await page.waitForTimeout(100);
  await keys("Control+Delete", "ArrowDown", "End", "x", "Control+End", "y", "Control+Home", "z");
  expect((await draft()).split("\n")).toEqual(
    lines.toSpliced(499, 3, "L499L500", "L501x").with(0, "zL0").with(-1, "L999y"),
  );
});

test("the keys that send are the person's choice, and what is sent leaves nothing behind", async () => {
  await keys("Enter");
  await type("一");
  await keys("Shift+Enter", "Control+Enter");
  expect([await draft(), await sent()]).toEqual(["一\n\n", []]);
  await drop();
  await expect.poll(() => page.getByRole("button", { name: "去掉 a.txt" }).count()).toBe(1);
  await keys("Enter");
  expect([await draft(), await sent()]).toEqual(["", [["main", "一\n\n", ["a.txt"]]]]);
  expect(await page.getByRole("button", { name: "去掉 a.txt" }).count()).toBe(0);

  await page.evaluate(() => composer.store.setPrefs({ sendOnMod: true }));
  await type("二");
  await keys("Enter", "Control+Enter");
  expect((await sent()).at(-1)).toEqual(["main", "二\n", []]);

  await page.evaluate(() => {
    composer.set({ busy: true });
    composer.store.setPrefs({ sendOnMod: false });
    composer.store.select(composer.store.snapshot().bots.find(({ room }) => room)!.id);
  });
  await type("三");
  await keys("Enter");
  expect((await sent()).length).toBe(2);
  const round = page.getByRole("button", { name: /^(停下|发送)$/ });
  // The answer ends just before the press that was to stop it, and a slow computer hears of that late.
  await round.evaluate(async (button) => {
    composer.set({ busy: false });
    while (button.ariaLabel === "停下") await new Promise(requestAnimationFrame);
    const press = new MouseEvent("click", { bubbles: true, detail: 1 });
    for (const end = performance.now() + 450; performance.now() < end; );
    button.dispatchEvent(press);
  });
  expect((await sent()).length).toBe(2);
  await page.waitForTimeout(500);
  await round.click();
  expect((await sent()).at(-1)?.[1]).toBe("三");
});

test("a part of the screen goes along, and what the system kept back is said", async () => {
  const file = page.getByRole("button", { name: "去掉 屏幕截图 1.png" });
  const capture = async (answer: object | null) => {
    await page.evaluate((answer) => {
      const { store } = composer;
      Object.assign(store.host, { captureScreen: async () => answer });
    }, answer);
    await page.getByRole("button", { name: "更多" }).click();
    await page.getByRole("menuitem", { name: "框选屏幕上的一块" }).click();
  };
  await capture(null);
  expect([await file.count(), await page.getByRole("alert").count()]).toEqual([0, 0]);
  const picture = { name: "屏幕截图 1.png", mimeType: "image/png", content: "eA==", size: 1 };
  await capture({ ...picture, allowed: false });
  await expect.poll(() => file.count()).toBe(1);
  await expect.poll(() => page.getByRole("alert").textContent()).toContain("没有屏幕录制权限");
  await type("看这里");
  await keys("Enter");
  expect([await sent(), await page.getByRole("alert").count()]).toEqual([
    [["main", "看这里", ["屏幕截图 1.png"]]],
    0,
  ]);
});

test("who comes back from a field elsewhere writes on where they were", async () => {
  await type("明天见");
  await keys("ArrowLeft");
  await page.evaluate(() => {
    const draft = document.activeElement as HTMLElement;
    const search = document.body.appendChild(document.createElement("input"));
    search.focus();
    search.remove();
    draft.focus();
  });
  await type("再");
  expect(await draft()).toBe("明天再见");
});

test("a command is run and a hint taken; what was waved away stays away", async () => {
  await type("/ex");
  await expect.poll(() => page.getByRole("option").allTextContents()).toEqual(["导出聊天记录/export"]);
  await keys("Escape");
  await expect.poll(() => page.getByRole("option").count()).toBe(0);
  await keys("Backspace", "x", "Tab");
  expect([await draft(), await page.evaluate(() => composer.ran)]).toEqual(["", ["export"]]);

  // What stands chosen is taken, also where the list has just changed.
  await type("@");
  await keys("ArrowDown");
  const chosen = page.getByRole("option", { selected: true });
  const [, name] = /^(.+)/.exec(await chosen.innerText())!;
  await page.evaluate(async () => {
    const { store } = composer;
    await store.remove(store.snapshot().bots.find(({ id, room }) => id !== "main" && !room)!.id);
  });
  await keys("Enter");
  expect(await draft()).toContain(`@${name}`);
  await write("");

  await type("https://a.cn/b");
  await page.getByRole("button", { name: "不用了" }).click();
  await keys("Space");
  expect(await page.getByRole("button", { name: "保留这个链接作为参考" }).count()).toBe(0);
  await keys("Backspace", "c");
  await page.getByRole("button", { name: "保留这个链接作为参考" }).click();
  await type("！");
  expect(await draft()).toBe("保留这个链接作为参考：https://a.cn/bc！");
});

test("the field has the focus when a message comes back to be written anew, and when it goes again", async () => {
  const focused = () => page.evaluate(() => document.activeElement?.role);
  await page.evaluate(async () => {
    (document.activeElement as HTMLElement).blur();
    await composer.store.load("main");
    const { lines } = composer.store.snapshot();
    await composer.store.rewrite("main", lines.main!.findLast(({ role }) => role === "user")!.id);
  });
  expect([await focused(), await draft()]).toEqual(["textbox", await shown()]);
  await page.getByRole("button", { name: "不改了，换回原来的" }).click();
  await expect.poll(draft).toBe("");
  await expect.poll(focused).toBe("textbox");
});

test.each([
  ["another press", () => keys("Shift"), 2],
  ["more is written", () => type("！"), 1],
  ["the field is pressed", () => page.getByRole("textbox").click(), 1],
  ["something is dropped there", () => page.getByRole("textbox").dispatchEvent("drop"), 1],
] as const)("Enter sends nothing that has come back by itself, until %s", async (_, does, presses) => {
  const letter = "王先生，关于您的押金";
  await type(letter);
  await page.evaluate(async () => {
    const { store } = composer;
    await store.load("main");
    await store.rewrite("main", store.snapshot().lines.main!.findLast(({ role }) => role === "user")!.id);
  });
  await page.getByRole("button", { name: "不改了，换回原来的" }).press("Enter");
  await expect.poll(shown).toBe(letter);
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe("textbox");
  await does();
  const told = page.getByText("再按一次就发出去");
  for (let press = 1; press <= presses; press++) {
    expect([await sent(), await told.count()]).toEqual([[], press - 1]);
    await keys("Enter");
  }
  await expect.poll(async () => (await sent()).join()).toContain(letter);
  expect(await told.count()).toBe(0);
});

test("Enter sends, whatever was pressed elsewhere before, but not by the second press of one from there", async () => {
  /** However long a busy machine takes, what follows comes soon after it. */
  const elsewhere = (key: string) =>
    page.evaluate((key) => {
      const timeStamp = { value: performance.now() + 600_000 };
      dispatchEvent(Object.defineProperties(new KeyboardEvent("keydown", { key }), { timeStamp }));
    }, key);
  await type("明天见");
  await elsewhere("Enter");
  await keys("Enter");
  const told = page.getByText("再按一次就发出去");
  expect([await sent(), await told.count()]).toEqual([[], 1]);
  await keys("Control+a", "Backspace");
  await expect.poll(() => told.count()).toBe(0);
  await type("后天见");
  await elsewhere("Enter");
  await elsewhere("Escape");
  await keys("Enter");
  expect((await sent()).length).toBe(1);
});

test("a draft gets a row of its own before it would wrap beside the buttons", async () => {
  await page.setViewportSize({ width: 400, height: 600 });
  const row = page.getByRole("textbox");
  const first = await restingPlace(row);
  for (let now = first; now.width === first.width; now = await restingPlace(row)) {
    expect(now.height).toBe(first.height);
    await type("中");
  }
});

test("each chat keeps its draft and its files, also while the composer is out of sight", async () => {
  const come = (id: string) => page.evaluate((id) => composer.store.select(id), id);
  const go = async (id: string) => {
    await page.evaluate(() => dispatchEvent(new PointerEvent("pointerdown")));
    await come(id);
  };
  const file = page.getByRole("button", { name: "去掉 a.txt" });
  await type("给一");
  await drop();
  const other = await page.evaluate(() => composer.store.snapshot().bots.find(({ id }) => id !== "main")!.id);
  await go(other);
  await type("给二");
  expect([await shown(), await file.count()]).toEqual(["给二", 0]);
  await keys("Control+z", "Control+z");
  expect(await shown()).toBe("");
  await go("main");
  await page.evaluate(() => composer.set({ hidden: true }));
  await expect.poll(() => page.getByRole("textbox").count()).toBe(0);
  await page.evaluate(() => composer.set({ hidden: false }));
  await expect.poll(() => page.getByRole("textbox").count()).toBe(1);
  await type("的");
  expect([await shown(), await file.count()]).toEqual(["给一的", 1]);
  // Nobody asked for a chat that comes in the middle of a word.
  await type("a");
  await come(other);
  await type("b");
  expect(await shown()).toBe("");

  await go("main");
  await page.getByRole("textbox").click();
  await type(" @小");
  await page.getByRole("option").waitFor();
  await go(other);
  await write("");
  await go("main");
  await expect.poll(shown).toBe("");
  expect(await page.getByRole("option").count()).toBe(0);
});

test("what is said flows in around what the person corrects, and stops for good when it is sent or its field goes", async () => {
  await page.evaluate(() => {
    const { store } = composer;
    const listeners = new Set<(event: DictationEvent) => void>();
    const heard = { listeners, stopped: 0, say: (_: string, _type?: "final") => {} };
    heard.say = (text, type) => {
      for (const listener of [...listeners]) listener({ id: "1", type: type ?? "partial", text });
    };
    Object.assign(globalThis, { heard });
    Object.assign(store.host, {
      dictate: async () => "1",
      stopDictate: async () => void heard.stopped++,
      onDictate(listener: (event: DictationEvent) => void) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    });
  });
  const say = (text: string, type?: "final") =>
    page.evaluate(([text, type]) => heard.say(text, type), [text, type] as const);
  const microphone = page.getByRole("button", { name: "听写" });
  await microphone.click();
  await expect.poll(() => page.getByRole("status").allTextContents()).toContain("正在听…再点一下麦克风结束");
  // Nothing is written into what they are just typing.
  const meanwhile = await page.evaluate(() => {
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key: "Shift", bubbles: true }));
    heard.say("查名天的");
    return composer.store.snapshot().drafts.main;
  });
  expect(meanwhile).toBeUndefined();
  await expect.poll(draft).toBe("查名天的");
  await keys("ArrowLeft", "ArrowLeft");
  await say("查名天的天气");
  await keys("Backspace");
  await compose("ming");
  await say("查明天的天气，东京");
  await compose("", "明");
  await expect.poll(draft).toBe("查明天的天气，东京");
  expect(await shown()).toBe("查明天的天气，东京");
  await type("后");
  await say("查明天的天气，东京的。", "final");
  expect(await microphone.getAttribute("data-on")).toBeNull();
  await expect.poll(draft).toBe("查明后天的天气，东京的。");

  await keys("Control+a", "Backspace", "Tab", "Enter");
  await expect.poll(() => microphone.getAttribute("data-on")).toBe("true");
  await say("走吧");
  await page.getByRole("textbox").focus();
  await keys("Enter");
  await say("走吧。", "final");
  // The last words belong to the message, not to what is written next.
  await expect.poll(async () => (await sent()).at(-1)?.[1]).toBe("走吧。");
  expect([await draft(), await page.evaluate(() => heard.stopped)]).toEqual(["", 1]);

  // A card has gone while somebody typed a password into it.
  await microphone.click();
  await expect.poll(() => microphone.getAttribute("data-on")).toBe("true");
  await page.evaluate(() => {
    const card = document.body.appendChild(document.createElement("article"));
    card.append(Object.assign(document.createElement("input"), { type: "password" }));
  });
  await page.locator("article input").click();
  await type("horse");
  await page.locator("article").evaluate((card) => card.remove());
  await say("好", "final");
  await type("staple");
  await expect.poll(draft).toBe("好");
  await write("");

  await microphone.click();
  await expect.poll(() => microphone.getAttribute("data-on")).toBe("true");
  await page.evaluate(() => composer.store.select("gone"));
  await expect.poll(() => page.evaluate(() => heard.stopped)).toBe(2);
  await page.evaluate(() => composer.store.select("main"));
  await expect.poll(() => page.getByRole("textbox").count()).toBe(1);
});
