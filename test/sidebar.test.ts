import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import type {} from "./fixtures/sidebar.tsx";
import { pagesOf, restingPlace } from "./pages.ts";

// The sidebar and the palette with a real pointer and real keys.
const pages = pagesOf("sidebar.tsx");
let page: Page;

beforeEach(async () => {
  page = await pages.renew({ viewport: { width: 900, height: 900 }, reducedMotion: "reduce" });
  await page.goto(pages.address());
  await page.waitForFunction(() => globalThis.sidebar?.store.snapshot().listed);
});

/** Bots a to h: two pinned, a group of three, a folded one, and the rest. */
async function arrange(): Promise<void> {
  await page.evaluate(() => {
    const { store } = sidebar;
    const look = { shape: "hex", color: "mint" } as const;
    store.patch({
      bots: [..."abcdefgh"].map((id) => ({ id, name: id.toUpperCase(), look })),
      defaultId: "a",
    });
    store.setPrefs({
      pins: ["a", "b"],
      groups: [
        { id: "work", name: "工作", bots: ["c", "d"] },
        { id: "rest", name: "其他", bots: ["e"], folded: true },
      ],
    });
  });
  await expect.poll(shown).toBe("ab|cd||fgh");
}

/** What each section shows. */
const shown = () =>
  page.evaluate(() =>
    Array.from(document.querySelectorAll("nav section"), (section) =>
      Array.from(section.querySelectorAll<HTMLElement>("[data-entry]"), (entry) => entry.dataset.entry).join(
        "",
      ),
    ).join("|"),
  );

const middle = async (place: string) => {
  const box = await restingPlace(page.locator(place));
  return [box.x + box.width / 2, box.y + box.height / 2] as const;
};
const entry = (id: string) => `[data-entry="${id}"]`;

/** Until the page has done all that the pointer has set off, which is measured again and again in a drag. */
const settle = () =>
  page.evaluate(async () => {
    for (let left = 5; left > 0; left--) {
      await new Promise((done) => setTimeout(done, 20));
      await new Promise(requestAnimationFrame);
    }
  });

async function drag(id: string, ...places: string[]): Promise<void> {
  await page.mouse.move(...(await middle(entry(id))));
  await page.mouse.down();
  for (const place of places) {
    const [x, y] = await middle(place);
    await page.mouse.move(x, y, { steps: 8 });
    await settle();
  }
  await page.mouse.up();
  await settle();
}

test("entries are dragged within their list, among the pins, and into groups", async () => {
  await arrange();
  await drag("f", entry("g"));
  expect(await shown()).toBe("ab|cd||gfh");
  await drag("h", entry("g"));
  expect(await shown()).toBe("ab|cd||hgf");
  await drag("a", entry("b"));
  expect(await shown()).toBe("ba|cd||hgf");
  await drag("g", entry("a"));
  expect(await shown()).toBe("bga|cd||hf");
  await drag("f", entry("a"), entry("d"));
  expect(await shown()).toBe("bga|cfd||h");
  await drag("b", "[data-flip='head:rest']");
  expect(await shown()).toBe("ga|cfd||h");
  await page.getByRole("button", { name: "其他" }).first().click();
  await expect.poll(shown).toBe("ga|cfd|eb|h");

  await page.mouse.move(...(await middle(entry("c"))));
  await page.mouse.down();
  await page.mouse.move(...(await middle(entry("h"))), { steps: 8 });
  await page.keyboard.press("Escape");
  await page.mouse.up();
  expect(await shown()).toBe("ga|cfd|eb|h");
  expect(await page.evaluate(() => sidebar.opened)).toBe(0);
  // The click that ends a drag is swallowed, and so is any other that comes too soon for a hand.
  await settle();
  await page.click(entry("c"));
  expect(await page.evaluate(() => [sidebar.opened, sidebar.store.snapshot().selection])).toEqual([1, "c"]);
});

test("a new group stands there at once, to be named", async () => {
  await arrange();
  await page.click(entry("f"), { button: "right" });
  await page.getByRole("menuitem", { name: "移至" }).click();
  await page.getByRole("menuitem", { name: "创建分组" }).click();
  await page.getByRole("textbox", { name: "分组名字" }).waitFor();
  await page.keyboard.type("家里");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "家里", exact: true }).waitFor();
});

test("the keys alone reach an entry, move it and change its name, which an input method may compose", async () => {
  await arrange();
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
  };
  await page.getByRole("button", { name: "新建 Bot" }).focus();
  await keys("Tab", "ArrowDown", "ArrowDown", "Alt+ArrowDown");
  await expect.poll(shown).toBe("ab|dc||fgh");
  await keys("ContextMenu");
  await page.getByRole("menuitem", { name: "重命名 Bot" }).press("Enter");
  const field = page.getByRole("textbox", { name: "新名字" });
  await expect.poll(() => field.inputValue()).toBe("C");

  await page.evaluate(() => {
    sidebar.store.update = async (id, { name }) => {
      sidebar.renamed.push([id, name]);
    };
  });
  const input = await page.context().newCDPSession(page);
  await input.send("Input.imeSetComposition", { text: "xiao", selectionStart: 4, selectionEnd: 4 });
  await field.dispatchEvent("keydown", { key: "Enter", isComposing: true });
  await field.dispatchEvent("keydown", { key: "Escape", keyCode: 229 });
  expect(await field.count()).toBe(1);
  await input.send("Input.insertText", { text: "小" });
  // Another device pins what is being named here.
  await page.evaluate(() => sidebar.store.setPrefs({ pins: ["a", "b", "c"] }));
  await input.send("Input.imeSetComposition", { text: "明", selectionStart: 1, selectionEnd: 1 });
  await page.mouse.click(700, 400);
  await expect.poll(() => page.evaluate(() => sidebar.renamed)).toEqual([["c", "小明"]]);

  await keys("Tab", "Shift+Tab", "Control+Digit3");
  await expect.poll(() => page.evaluate(() => sidebar.store.snapshot().selection)).toBe("c");
});

test("among a hundred Bots a change in one chat draws its own row alone, and the open chat is in sight", async () => {
  await page.evaluate(() => {
    const look = { shape: "hex", color: "mint" } as const;
    const bots = Array.from({ length: 100 }, (_, index) => ({ id: `b${index}`, name: `${index}`, look }));
    sidebar.store.patch({ bots, defaultId: "b0", selection: "b0" });
  });
  await expect.poll(() => page.locator("[data-entry]").count()).toBe(100);
  const drawn = (change: () => void) =>
    page.evaluate(async (source) => {
      const rest = () => new Promise((done) => setTimeout(done, 100));
      await rest();
      sidebar.drawn.clear();
      new Function(`(${source})()`)();
      await rest();
      return [sidebar.drawn.get("Row") ?? 0, sidebar.drawn.get("Sidebar") ?? 0];
    }, change.toString());

  const line = () =>
    sidebar.store.patch(({ lines }) => ({
      lines: { ...lines, b5: [{ id: "1", role: "bot", text: "做好了", files: [] }] },
    }));
  expect(await drawn(line)).toEqual([1, 0]);
  await expect.poll(() => page.locator(entry("b5")).textContent()).toContain("做好了");

  const word = () => {
    const turn = { steps: [], startedAt: Date.now(), typedAt: Date.now(), seed: 0 };
    for (const text of ["好", "好的", "好的，"]) {
      sidebar.store.patch({ live: { "agent:b7:main": { ...turn, text } } });
    }
  };
  expect(await drawn(word)).toEqual([1, 0]);
  expect(await drawn(word)).toEqual([0, 0]);

  for (const id of ["b90", "b1"]) {
    await page.evaluate((id) => sidebar.store.select(id), id);
    const box = () => page.locator(entry(id)).evaluate((row) => row.getBoundingClientRect());
    await expect.poll(async () => (await box()).top >= 0 && (await box()).bottom <= 900).toBe(true);
  }
});

test("the palette finds what was said, also without the gateway, and leads there", async () => {
  const typed = async (text: string) => {
    await page.getByRole("button", { name: "搜索" }).first().click();
    await page.keyboard.type(text);
  };
  const said = () => page.getByRole("option").filter({ hasText: "竞品 A" }).count();
  await typed("竞品 A");
  await expect.poll(said).toBe(1);
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  const revealed = () => page.evaluate(() => sidebar.store.snapshot().reveal?.line);
  const first = await revealed();
  expect(first).toBeTruthy();

  await page.evaluate(() => {
    const { link } = sidebar.store.snapshot();
    sidebar.store.patch({ link: { ...link, phase: "offline" } });
  });
  await typed("竞品 A");
  await expect.poll(said).toBe(1);
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await expect.poll(revealed).toBe(first);
  await typed("键盘");
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByRole("heading", { name: "键盘快捷键" }).count()).toBe(1);

  // The focus goes back to where it was before both.
  await page.keyboard.press("Escape");
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe("搜索");
});

test("the keys lead through all that the palette lists, and what they reach is in sight", async () => {
  await page.getByRole("button", { name: "搜索" }).first().click();
  const reached = () =>
    page.evaluate(() => {
      const list = document.querySelector("[role=listbox]")!.getBoundingClientRect();
      const row = document.querySelector("[role=option][aria-selected=true]");
      const { top = 0, bottom = 0 } = row?.getBoundingClientRect() ?? {};
      return { place: Number(row?.ariaPosInSet), shown: top >= list.top && bottom <= list.bottom };
    });
  const last = Number(await page.getByRole("option").first().getAttribute("aria-setsize"));
  expect(last).toBeGreaterThan(15);
  // The list begins anew after its end.
  for (const [key, place] of [
    ["ArrowUp", last],
    ["ArrowDown", 1],
    ...Array.from({ length: 17 }, (_, index) => ["ArrowDown", index + 2] as const),
  ] as const) {
    await page.keyboard.press(key);
    await expect.poll(reached).toEqual({ place, shown: true });
  }
  await page.mouse.move(640, 400);
  await page.mouse.wheel(0, 20_000);
  await expect.poll(() => page.getByRole("option").last().getAttribute("aria-posinset")).toBe(String(last));
  await page.keyboard.press("Escape");
});
