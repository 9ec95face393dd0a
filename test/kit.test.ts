import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { pagesOf, restingPlace } from "./pages.ts";

// The kit's pieces as the specimen page shows them.
const pages = pagesOf("specimen.html", "ui/kit/beat.ts");
let page: Page;

beforeEach(async () => {
  page = await pages.renew({ viewport: { width: 1000, height: 700 }, reducedMotion: "reduce" });
  await show("浮层");
});

const show = (section: string) => page.goto(pages.address(`?only=${encodeURIComponent(section)}`));

const focused = () => page.evaluate(() => document.activeElement?.id);
/** As a slow computer does, the page takes so long for each such event. */
const slow = (event: string, ms: number) =>
  page.evaluate(
    ([event, ms]) =>
      addEventListener(
        event,
        () => {
          for (const end = performance.now() + ms; performance.now() < end; );
        },
        true,
      ),
    [event, ms] as const,
  );
const opened = (role: "menu" | "listbox" | "dialog" | "alertdialog") => page.getByRole(role).count();

test("a menu gives the focus back, but not while something that it opened holds it", async () => {
  await page.click("#menu");
  await expect.poll(() => opened("menu")).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(focused).toBe("menu");

  await page.click("#menu");
  await page.getByRole("menuitem", { name: "重命名" }).click();
  await page.waitForTimeout(300);
  expect(await focused()).toBe("rename");
  expect(await opened("menu")).toBe(0);

  await page.locator("#menu").focus();
  await page.keyboard.press("Enter");
  await page.getByRole("menuitem", { name: "删除" }).click();
  await page.waitForTimeout(300);
  expect(await page.evaluate(() => document.activeElement?.closest("[role=alertdialog]") !== null)).toBe(
    true,
  );
  await page.keyboard.press("Escape");
  await expect.poll(focused).toBe("menu");
});

test("a choice changes by a press on another one alone, be it by a key", async () => {
  await show("设置");
  const choice = page.getByRole("combobox", { name: "模型" });
  await choice.focus();
  // Somebody types on, and means the draft.
  await choice.dispatchEvent("keydown", { key: "想", bubbles: true });
  const known = [await choice.innerText()];
  expect(known).toEqual(["自动选择"]);
  for (const key of ["Enter", " "]) {
    await page.keyboard.press("Enter");
    await expect.poll(() => opened("listbox")).toBe(1);
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press(key);
    await expect.poll(() => opened("listbox")).toBe(0);
    known.push(await choice.innerText());
  }
  expect(known).toEqual(["自动选择", "更快", "想得更久"]);
});

test("one Escape closes one layer, the topmost", async () => {
  await page.click("#sheet");
  await page.getByRole("button", { name: "关闭" }).last().hover();
  await expect.poll(() => page.getByText("关闭", { exact: true }).count()).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => opened("dialog")).toBe(0);

  await page.click("#sheet");
  await page.click("#inner");
  await page.getByRole("dialog").getByRole("combobox").click();
  await expect.poll(() => opened("listbox")).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => opened("listbox")).toBe(0);

  await page.click("#sheet-menu");
  await expect.poll(() => opened("menu")).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => opened("menu")).toBe(0);

  await expect(page.getByRole("heading", { name: "里面一层" }).count()).resolves.toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole("heading", { name: "里面一层" }).count()).toBe(0);
  expect(await opened("dialog")).toBe(1);
  await page.keyboard.press("Escape");
  await expect.poll(() => opened("dialog")).toBe(0);
  await expect.poll(focused).toBe("sheet");
});

test("a press beside a menu leaves the dialog below open, a press beside the dialog closes it", async () => {
  await page.click("#sheet");
  await page.click("#sheet-menu");
  await expect.poll(() => opened("menu")).toBe(1);
  await page.mouse.click(5, 5);
  await expect.poll(() => opened("menu")).toBe(0);
  expect(await opened("dialog")).toBe(1);
  await page.mouse.click(5, 5);
  await expect.poll(() => opened("dialog")).toBe(0);
});

test("a dialog asks before something written is lost with it, whichever way it is left", async () => {
  await page.click("#sheet");
  await page.fill("#name", "小");
  const ways = [
    () => page.keyboard.press("Escape"),
    () => page.mouse.click(5, 5),
    () => page.getByRole("button", { name: "关闭" }).last().click(),
  ];
  for (const leave of ways) {
    await leave();
    await page.getByRole("alertdialog").getByRole("button", { name: "取消" }).click();
    await expect.poll(() => opened("alertdialog")).toBe(0);
    expect(await opened("dialog")).toBe(1);
  }
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "关掉" }).click();
  await expect.poll(() => opened("dialog")).toBe(0);
});

test("a dialog that closes by itself leaves no key to the button beneath that was meant for it", async () => {
  const over = () => page.evaluate(() => dispatchEvent(new Event("over")));
  await page.click("#sheet");
  await page.click("#name");
  await page.keyboard.type("two", { delay: 50 });
  await over();
  await page.keyboard.type(" words ");
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1200);
  expect(await opened("dialog")).toBe(0);
  expect(await focused()).toBe("sheet");

  // Who closes it themselves goes on at once, also where that takes a moment.
  await show("浮层");
  await slow("keydown", 150);
  await page.locator("#sheet").focus();
  for (const key of ["Enter", "Escape", "Enter"]) await page.keyboard.press(key);
  await expect.poll(() => opened("dialog")).toBe(1);
});

test("who writes on beside a field presses no button by their spaces", async () => {
  await page.locator("#sheet").focus();
  await page.keyboard.type("no one asked ");
  await page.keyboard.press("Enter");
  await page.waitForTimeout(300);
  expect(await opened("dialog")).toBe(0);
  // They have paused.
  await page.waitForTimeout(1000);
  await page.keyboard.press("Enter");
  await expect.poll(() => opened("dialog")).toBe(1);
});

test("Enter that belongs to the input method submits nothing", async () => {
  await page.click("#menu");
  await page.getByRole("menuitem", { name: "重命名" }).click();
  const enter = (more: { isComposing?: boolean; keyCode?: number }) =>
    page.locator("#rename").evaluate((field, init) => {
      field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...init }));
    }, more);
  await enter({ isComposing: true });
  await enter({ keyCode: 229 });
  expect(await page.locator("#rename").count()).toBe(1);
  await enter({});
  await expect.poll(() => page.locator("#said").textContent()).toBe("改名");
});

test("a double click and a held key do it once, and only who stayed is led on or told there", async () => {
  await show("动作");
  const shows = (id: string) => expect.poll(() => page.locator(`#${id}`).textContent());
  await slow("click", 450);
  await page.dblclick("#quick");
  await shows("acts").toBe("做 好");
  await page.waitForTimeout(450);
  await page.locator("#quick").focus();
  for (let pressed = 0; pressed < 20; pressed++) {
    await page.keyboard.down("Enter");
    await page.waitForTimeout(30);
  }
  await page.keyboard.up("Enter");
  await shows("acts").toBe("做 好 做 好");

  /** However slow the machine is, the next press comes while the one before is being done. */
  const pressInTurn = (...ids: string[]) =>
    page.evaluate(async (ids) => {
      for (const id of ids) document.getElementById(id)?.click();
      await new Promise<void>(queueMicrotask);
      return document.getElementById("busy")?.textContent;
    }, ids);
  expect(await pressInTurn("slow", "broken")).toBe("slow");
  await shows("busy").toBe("");
  await shows("acts").toBe("做 好 做 好 做 好");
  await page.click("#broken");
  await shows("problem").toBe("没做成：断了");
  await page.click("#slow");
  await shows("problem").toBe("");

  await show("动作");
  await pressInTurn("slow", "leave");
  await page.waitForTimeout(600);
  expect(await page.locator("#acts").textContent()).toBe("做");
  await show("动作");
  await pressInTurn("broken", "leave");
  await shows("told").toBe("没做成：断了");
});

test("a side pane is as wide as it is dragged, within what the window allows", async () => {
  await page.setViewportSize({ width: 1280, height: 700 });
  const handle = page.getByRole("separator", { name: "调整详情面板大小" });
  const width = () => handle.getAttribute("aria-valuenow").then(Number);
  const drag = async (by: number) => {
    await handle.scrollIntoViewIfNeeded();
    const box = await restingPlace(handle);
    await page.mouse.move(box.x + 5, box.y + 10);
    await page.mouse.down();
    await page.mouse.move(box.x + 5 + by, box.y + 10, { steps: 3 });
    const shown = await width();
    await page.mouse.up();
    return shown;
  };
  expect(await drag(-100)).toBe(420);
  await handle.press("ArrowLeft");
  expect(await width()).toBe(436);
  await handle.press("Home");
  expect(await width()).toBe(1280 - 424 - 264);
  await page.setViewportSize({ width: 1000, height: 700 });
  await expect.poll(width).toBe(312);
  await handle.click();
  await page.setViewportSize({ width: 1280, height: 700 });
  await expect.poll(width).toBe(592);
  await handle.dblclick();
  expect(await width()).toBe(320);
  expect(await drag(90)).toBe(280);
  await expect.poll(() => page.locator("aside").textContent()).toBe("关上了");
  expect(await width()).toBe(320);
});

test("a Bot at work does not flicker from one mood to the next", async () => {
  await page.clock.install({ time: 0 });
  await show("头像");
  await page.clock.pauseAt(10_000);
  const want = (mood: string) => page.getByLabel("心情").selectOption(mood);
  const after = async (ms: number) => {
    await page.clock.runFor(ms);
    return page.locator("#acting .avatar").getAttribute("data-mood");
  };
  await want("thinking");
  expect(await after(500)).toBe("thinking");
  await want("searching");
  expect(await after(1299)).toBe("thinking");
  expect(await after(1)).toBe("searching");
  await want("reading");
  await after(200);
  await want("idle");
  expect(await after(1199)).toBe("searching");
  expect(await after(1)).toBe("idle");
  await want("typing");
  await after(100);
  await want("done");
  expect(await after(0)).toBe("done");
});

test("what moves for long keeps one beat, and waits at its start while the window is without the focus", async () => {
  await page.emulateMedia({ reducedMotion: "no-preference" });
  const content = `import { installBeat } from "./beat.js"; installBeat(); document.title = "beat"`;
  await page.addScriptTag({ type: "module", content });
  await page.waitForFunction(() => document.title === "beat");
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      `<style>
        @keyframes away { to { translate: 10px } }
        #long { animation: away 20s linear infinite }
        .short { animation: away 2s linear }
      </style>
      <i id="long">长</i>`,
    );
  });
  const look = () =>
    page.evaluate(async () => {
      const [long] = document.getElementById("long")!.getAnimations();
      const seen = new Set<unknown>();
      const began = performance.now();
      for (let passed = 0; passed < 1000; passed = performance.now() - began) {
        seen.add(long!.currentTime);
        await new Promise((done) => setTimeout(done, 5));
      }
      return { steps: seen.size, time: Number(long!.currentTime) };
    });
  const focus = (on: boolean) =>
    page.evaluate((on) => {
      document.hasFocus = () => on;
      dispatchEvent(new Event(on ? "focus" : "blur"));
    }, on);

  const { steps, time } = await look();
  expect(steps).toBeGreaterThan(2);
  expect(steps).toBeLessThan(12);
  expect(time).toBeGreaterThan(200);

  await focus(false);
  expect(await look()).toEqual({ steps: 1, time: 0 });
  await page.evaluate(() =>
    document.getElementById("long")!.insertAdjacentHTML("afterend", `<i class="short">短</i>`),
  );
  await page.waitForTimeout(300);
  expect(await page.evaluate(() => document.querySelector(".short")!.getAnimations().length)).toBe(0);

  await focus(true);
  expect((await look()).steps).toBeGreaterThan(2);
});
