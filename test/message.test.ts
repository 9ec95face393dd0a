import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { pagesOf, restingPlace } from "./pages.ts";

// Messages as their specimen page shows them.
const pages = pagesOf("message.html");
let page: Page;

beforeEach(async () => {
  page = await pages.renew({
    viewport: { width: 1000, height: 700 },
    reducedMotion: "reduce",
    permissions: ["clipboard-read", "clipboard-write"],
  });
});

async function show(section: string): Promise<void> {
  await page.goto(pages.address(`?only=${encodeURIComponent(section)}`));
  await page.waitForSelector("[data-seg]");
}

const clipboard = (type: string) =>
  page.evaluate(async (type) => {
    const [item] = await navigator.clipboard.read();
    return (await item!.getType(type)).text();
  }, type);

test("a reply in progress leaves alone what is finished, and what is selected in it", async () => {
  await page.clock.install();
  await show("正在写");
  const length = () => page.evaluate(() => document.querySelector("section")!.textContent.length);
  await page.clock.runFor(1000);
  const selected = await page.evaluate(() => {
    const first = document.querySelector("[data-quotable] p")!;
    getSelection()!.selectAllChildren(first);
    return getSelection()!.toString();
  });
  const before = await length();
  await page.clock.runFor(4000);
  await expect.poll(length).toBeGreaterThan(before + 400);
  expect(await page.evaluate(() => getSelection()!.toString())).toBe(selected);
});

test("a message's tray is reached by keyboard, and its emojis are given and taken back", async () => {
  await show("文件");
  await page.keyboard.press("Tab");
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));
  expect(await focused()).toBe("加个表情");
  await page.keyboard.press("Enter");
  for (const _ of "👍👎") await page.keyboard.press("Tab");
  expect(await focused()).toBe("回应 👎");
  await page.getByRole("button", { name: "回应 🎉" }).click();
  expect(await page.getByRole("dialog").count()).toBe(0);
  expect(await focused()).toBe("加个表情");
  const chip = page.getByRole("button", { name: "🎉 · 你" });
  expect(await chip.getAttribute("aria-pressed")).toBe("true");
  await chip.click();
  await expect.poll(() => chip.count()).toBe(0);

  await page.hover("[data-seg]");
  await page.getByRole("button", { name: "更多", exact: true }).first().click();
  await page.getByRole("menuitem", { name: "复制", exact: true }).click();
  await expect.poll(() => clipboard("text/plain")).toBe("这周的气温做成了图。");
});

test("a message's tray stands right beside it, and where there is no room above its text", async () => {
  await show("文字");
  const between = async () => {
    const part = page.locator("[data-seg]", { hasText: "这份合同的付款条件" });
    await page.mouse.move(0, 0);
    await part.hover();
    const [bubble, tray] = await Promise.all(
      [part.locator("[data-quotable]"), part.getByRole("button", { name: "加个表情" })].map(restingPlace),
    );
    return { beside: tray!.x - bubble!.x - bubble!.width, into: tray!.y + tray!.height - bubble!.y };
  };
  expect((await between()).beside).toBe(10);
  await page.setViewportSize({ width: 480, height: 700 });
  expect((await between()).into).toBeLessThan(15);
});

test("a table leads to what the message around it defines", async () => {
  await show("文字");
  const table = page.locator("figure", { hasText: "北辰科技" });
  expect(await table.getByRole("link", { name: "专属经理" }).getAttribute("href")).toMatch(/enterprise$/);
  await table.getByRole("button", { name: "脚注 1" }).click();
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("写在合同附件里，可以谈。");
});

test("a table is copied for spreadsheets and for texts", async () => {
  await show("文字");
  await page.getByRole("button", { name: "表格的操作" }).first().focus();
  await page.keyboard.press("Enter");
  await expect
    .poll(() => clipboard("text/plain"))
    .toContain("北辰科技\t¥96,500\t¥361,500\t4 小时\t第二年起涨 15%");
  const html = await clipboard("text/html");
  expect(html).toContain('<td align="left">北辰科技</td>');
  expect(html).not.toMatch(/class=|<svg|<span/);
});

test("nothing moves under pictures that have come", async () => {
  await page.emulateMedia({ reducedMotion: "no-preference" });
  await show("文件");
  const loaded = () => page.locator("[data-media] img").count();
  await expect.poll(loaded).toBe(5);
  await expect.poll(() => page.evaluate(() => document.getAnimations().length)).toBe(0);
});

test("code is coloured, formulas are drawn, and a wrong one shows its source", async () => {
  await show("文字");
  await page.locator("code", { hasText: "import pandas" }).scrollIntoViewIfNeeded();
  await expect
    .poll(() => page.locator("[data-kind=keyword]", { hasText: "import" }).count())
    .toBeGreaterThan(0);
  await page.getByText("每月还款额由等额本息公式给出").scrollIntoViewIfNeeded();
  await expect.poll(() => page.locator(".katex").count()).toBeGreaterThan(5);
  expect(await page.locator(".katex-error").textContent()).toBe("\\frac{1}{");
});

test("no gap in a code's line hides how that ends", async () => {
  await show("文字");
  const end = page.getByText("，远处还有话");
  const code = page.locator("pre", { has: end });
  await code.scrollIntoViewIfNeeded();
  // Whoever comes near has it coloured, for which its lines are drawn anew.
  await code.locator("[data-kind=comment]").first().waitFor();
  const { x, width } = await restingPlace(end);
  const frame = await restingPlace(code);
  expect(x + width).toBeLessThan(frame.x + frame.width);
  expect(await code.textContent()).toContain(`注释${" ".repeat(300)}，`);
});

test("what is selected is copied as it reads, without the page's looks", async () => {
  await show("文字");
  await page.waitForSelector(".katex");
  const copied = async (from: string, to: string) => {
    await page.evaluate(
      ([from, to]) => {
        const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
        const find = (words: string) => {
          walker.currentNode = walker.root;
          while (walker.nextNode()) {
            const at = walker.currentNode.textContent!.indexOf(words);
            if (at >= 0) return [walker.currentNode, at] as const;
          }
          throw new Error(`nothing says ${words}`);
        };
        const [start, end] = [find(from), find(to)];
        getSelection()!.setBaseAndExtent(...start, end[0], end[1] + to.length);
      },
      [from, to] as const,
    );
    await page.keyboard.press("Control+c");
    return [await clipboard("text/plain"), await clipboard("text/html")];
  };
  const [list] = await copied("落地成田", "只收现金");
  expect(list!.split("\n").map((line) => line.slice(0, 10))).toEqual([
    "落地成田，坐 Sky",
    "2. 放下行李，去阿",
    "  • 推荐「肉之大",
    "  • 不想排队就去",
    "    • 记得先买",
    "    • 只收现金",
  ]);
  expect(await copied("酒店（", "要不要租")).toEqual([
    "☑ 酒店（取消截止到 12 月 3 日）\n☐ 要不要租",
    "<ul><li><p>☑ 酒店（取消截止到 12 月 3 日）</p></li><li><p>☐ 要不要租</p></li></ul>",
  ]);
  for (const alone of ["记得先买券", "4 小时"]) {
    await page.getByText(alone, { exact: true }).click({ clickCount: 3 });
    await page.keyboard.press("Control+c");
    expect(await clipboard("text/plain")).toBe(alone);
  }
  const [several, markup] = await copied("7×24", "df = pd");
  expect(several).toMatch(/^7×24，有专属经理\n\n我倾向/);
  expect(several).toContain('\n\ndef load(path: str) -> pd.DataFrame:\n    """读');
  expect(markup).toContain("<pre><code>import pandas as pd\n\ndef load(path: str) -&gt;");
  expect(markup).not.toMatch(/style=|class=|<span|<svg|<button/);
  expect((await copied("是贷款", "是月利率"))[0]).toBe("是贷款本金，$$r$$ 是月利率");
  expect((await copied("起执行", "跨年的"))[0]).toBe("起执行[1]，跨年的");
  expect((await copied("全文见", "zzs.html"))[0]).toBe(
    "全文见 https://www.example.gov.cn/zhengce/2026/zzs.html",
  );
});
