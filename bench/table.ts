/*
 * Measures in a real browser how fast a table of a million cells opens from its card and how
 * smoothly it scrolls. `lines` makes the cells, which become a CSV file or a workbook; `table`
 * lays the bytes among the practice server's artifacts, starts server and shell, and opens the
 * card seven times. Each time the file is first read alone, and that cost is taken off the
 * opening. The table of the last run stays open, because `scroll` needs it.
 */
import type { Page } from "playwright-core";
import { startServer } from "../dev/server/server.ts";
import { zip } from "../dev/server/zip.ts";
import { artifacts } from "../src/renderer/demo/world/seeds/artifacts.ts";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "../test/shell.ts";
import { middle, work } from "./chat/measures.ts";
import { dropped, trace } from "./trace/trace.ts";

declare const halvex: Host;

const [rows, columns] = [5000, 200];

/**
 * Columns 3, 13 and so on up to 193 hold words, the other 180 numbers below 100,000 that are the
 * same in each run: row 2, column 1 gives 120,567 and so 20567. The comma in the words is the
 * full-width one, so the CSV needs no quotes.
 */
const lines = (cell: (text: string, words: boolean) => string, between = ""): string[] =>
  Array.from({ length: rows }, (_, row) =>
    Array.from({ length: columns }, (_, column) =>
      column % 10 === 3
        ? cell(`第${row}行，客户`, true)
        : cell(String((row * 7919 + column * 104_729) % 100_000), false),
    ).join(between),
  );

const csv = (): Uint8Array => Buffer.from(lines((text) => text, ",").join("\r\n"));

function workbook(): Uint8Array {
  const cells = lines((text, words) =>
    words ? `<c t="inlineStr"><is><t>${text}</t></is></c>` : `<c><v>${text}</v></c>`,
  );
  // Rows and cells carry no reference of their own; their order alone gives their place.
  return zip({
    "xl/workbook.xml": '<workbook><sheets><sheet name="表" r:id="a"/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels": '<Relationships><Relationship Id="a" Target="a.xml"/></Relationships>',
    "xl/a.xml": `<worksheet>${cells.map((row) => `<row>${row}</row>`).join("")}</worksheet>`,
  });
}

/** From the press on its card until a table's first cells are painted, and until it has all its rows. */
async function press(page: Page, name: string): Promise<[first: number, all: number]> {
  // Must be in place before the click. The promise is wrapped in an object because
  // `evaluateHandle` would otherwise wait for it, and the click that fulfils it would never come.
  const shown = await page.evaluateHandle((rows) => {
    let pressed = 0;
    const press = (event: Event) => {
      pressed = event.timeStamp;
    };
    addEventListener("pointerdown", press, { capture: true, once: true });
    const painted = (what: string) =>
      new Promise<number>((done) => {
        const observer = new MutationObserver(() => {
          if (!document.querySelector(what)) return;
          observer.disconnect();
          // The timeout set within the frame's callback runs after that callback is done, which
          // gives the browser its turn to paint. Both times count from the page's own origin, so
          // they can be subtracted.
          requestAnimationFrame(() => setTimeout(() => done(performance.now() - pressed)));
        });
        // Attributes are watched too, since the row count may change on a grid that already stands
        // there.
        observer.observe(document, { childList: true, subtree: true, attributes: true });
      });
    return { times: Promise.all([painted('[role="gridcell"]'), painted(`[aria-rowcount="${rows}"]`)]) };
  }, rows);
  await page.getByRole("button", { name }).click();
  return shown.evaluate(({ times }) => times);
}

/** Turns the wheel over the table, a screen in a quarter of a second. */
async function scroll(page: Page): Promise<number> {
  await page.getByRole("grid").hover();
  const events = await trace(await page.context().newCDPSession(page), ["cc", "benchmark"], async () => {
    const began = performance.now();
    for (let step = 1; step <= 120; step++) {
      // Eighty steps of 50 pixels go down, 4,000 in all, then forty go to the right, 2,000 in all.
      await page.mouse.wheel(step > 80 ? 50 : 0, step > 80 ? 0 : 50);
      // Each step is due at a time counted from the beginning, 60 to the second. A late one is
      // followed at once by the next, so delays do not add up over the two seconds.
      await new Promise((done) => setTimeout(done, began + (step * 1000) / 60 - performance.now()));
    }
  });
  return dropped(events);
}

async function table(chat: string, name: string, id: string, bytes: Uint8Array) {
  const content = Object.assign(bytes, { toBase64: () => Buffer.from(bytes).toString("base64") });
  artifacts[id] = () => content;
  const gateway = await startServer();
  const page = await startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } }).page();
  await page.locator("nav").getByText(chat, { exact: true }).click();
  const cdp = await page.context().newCDPSession(page);
  // Thread ticks count processor time, so waiting does not enter the figures for work.
  await cdp.send("Performance.enable", { timeDomain: "threadTicks" });
  const opened: number[] = [];
  const beyond: number[] = [];
  const whole: number[] = [];
  const own: number[] = [];
  for (let run = 0; run < 7; run++) {
    await page.waitForTimeout(500);
    let coming = 0;
    let [first, all] = [0, 0];
    // Reads the file without showing it. If it comes in 300 ms and the first rows stand after 420,
    // the table itself took 120.
    const receiving = await work(cdp, async () => {
      coming = await page.evaluate(async (id) => {
        const began = performance.now();
        await halvex.read("agent:main:main", id);
        return performance.now() - began;
      }, id);
    });
    const opening = await work(cdp, async () => {
      [first, all] = await press(page, name);
    });
    opened.push(first);
    beyond.push(first - coming);
    whole.push(all - coming);
    own.push(opening - receiving);
    // The table has to go before the next press, or the watchers would find its cells at the first
    // change. After the seventh run it stays for the scrolling.
    if (run < 6) await page.keyboard.press("Escape");
  }
  const missed = await scroll(page);
  await stopShells();
  await gateway.stop();
  return {
    "press to the first rows, ms": middle(opened),
    "beyond the coming of the file, ms (at most 150)": middle(beyond),
    "the same until all rows are there, ms": middle(whole),
    "the page's own work in that, ms": middle(own),
    "scrolling, % of frames dropped (under 10)": missed,
  };
}

export const cases = [
  { name: "a CSV file of a million cells", run: () => table("知夏", "东京天气.csv", "a2", csv()) },
  { name: "a workbook of a million cells", run: () => table("卡片一览", "搬家报价.xlsx", "g1", workbook()) },
];
