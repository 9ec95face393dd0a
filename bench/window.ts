/*
 * Measures two moments a person would notice in a started window: how soon its Bots appear from
 * the stored snapshot while the gateway is silent, and how long the page is held up when a long
 * reply ends. For the first, `snapshot` lets a real window store its listing, silences the
 * gateway, enlarges the listing and reloads nine times. For the second, `ending` has the server
 * stream a text and traces the page around the moment at which it is written down whole.
 */
import type { Page } from "playwright-core";
import { startServer } from "../dev/server/server.ts";
import { said } from "../src/renderer/demo/world/runs.ts";
import { startShell, stopShells } from "../test/shell.ts";
import { reply as textOf } from "./chat/texts.ts";
import { longestTask } from "./trace/trace.ts";

/**
 * Sorts the list in place, so it is given lists made for it by `map`.
 */
const middle = (list: number[]) => list.sort((a, b) => a - b)[list.length >> 1]!;

/** When the page's scripts could begin, when the first Bot stood in the page, and when that was painted. */
async function opening(page: Page): Promise<{ ready: number; first: number; painted: number }> {
  // Each reload runs the init script again, so `firstBot` is a new promise every time.
  await page.reload();
  return page.evaluate(async () => {
    const shown = (globalThis as unknown as { firstBot: Promise<number> }).firstBot;
    const painted = async () => {
      for (;;) {
        // The entry may come later than the first Bot, hence the polling. Its `startTime` is the
        // time of the paint itself, so the pauses of 5 ms do not blur the figure.
        const paint = performance.getEntriesByName("first-contentful-paint")[0];
        if (paint) return paint.startTime;
        await new Promise((done) => setTimeout(done, 5));
      }
    };
    const first = await shown;
    const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const script = document.querySelector<HTMLScriptElement>("script[src]")!;
    const [came] = performance.getEntriesByName(script.src) as PerformanceResourceTiming[];
    // The scripts can begin when the document is parsed and the script has arrived, whichever is
    // later. With 40 and 55 ms, `ready` is 55.
    return { ready: Math.max(page!.domInteractive, came!.responseEnd), first, painted: await painted() };
  });
}

/** Fills up the last listing with copies of its Bots and their chats. */
const crowd = (page: Page, count: number) =>
  page.evaluate((count) => {
    const last = JSON.parse(localStorage.getItem("halvex.snapshot")!);
    // A copy, because `last.bots` grows in the loop. With 5 known and 100 wanted, index 5 copies
    // the first under its id with `-5`, and index 99 the fifth. At least one Bot must be known; a
    // listing that is already long enough stays as it is.
    const known = [...last.bots];
    for (let index = known.length; index < count; index++) {
      const bot = known[index % known.length];
      last.bots.push({ ...bot, id: `${bot.id}-${index}` });
      last.lines[`${bot.id}-${index}`] = last.lines[bot.id]?.slice(-6);
    }
    localStorage.setItem("halvex.snapshot", JSON.stringify(last));
  }, count);

/** A window that was open before, while the gateway says nothing. */
async function snapshot(bots: number) {
  const gateway = await startServer();
  const page = await startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } }).page();
  await page.waitForFunction(() => localStorage.getItem("halvex.snapshot")?.includes('"lines":{"'));
  // Silenced before the listing is filled up, since a later answer could lead the page to store
  // its own over it.
  gateway.switches.silence();
  await crowd(page, bots);
  await page.addInitScript(() => {
    Object.assign(globalThis, {
      firstBot: new Promise<number>((done) => {
        // Watches the whole document, because the script runs before the page has built its
        // navigation.
        const observer = new MutationObserver(() => {
          if (!document.querySelector("nav [data-entry]")) return;
          observer.disconnect();
          done(performance.now());
        });
        observer.observe(document, { childList: true, subtree: true });
      }),
    });
  });
  const runs: { ready: number; first: number; painted: number }[] = [];
  for (let run = 0; run < 9; run++) runs.push(await opening(page));
  await stopShells();
  await gateway.stop();
  return {
    "first script to the Bots in the page, ms": middle(runs.map(({ ready, first }) => first - ready)),
    "first script to the Bots on screen, ms": middle(runs.map(({ ready, painted }) => painted - ready)),
    "the slowest of 9, ms": Math.max(...runs.map(({ ready, painted }) => painted - ready)),
  };
}

/** The most that the page does in one go when a long reply is whole and its chat is read again. */
async function ending() {
  // Shared with the server's answer, which reads it when the stream starts and again when the
  // reply is written. It must therefore stay unchanged until the reply has ended.
  let text = "";
  const gateway = await startServer({
    answer: () => (reply) => {
      const last = reply.stream(0, text, 400, 30);
      reply.at(last + 2000, () => reply.write(said(text)));
      reply.end(last + 2000);
    },
  });
  const page = await startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } }).page();
  const cdp = await page.context().newCDPSession(page);
  const figures: Record<string, number> = {};
  for (const index of [1, 2, 3]) {
    text = textOf(index, 25_000);
    await page.getByRole("textbox").fill("然后呢？");
    await page.keyboard.press("Enter");
    // For 25,000 characters the wait is 1,500 + 1,875 = 3,375 ms. The stream takes about 1,875 and
    // the whole reply is written 2,000 later, at about 3,875, well within the three seconds traced
    // next. A change to the server's pace above has to be made here too.
    await page.waitForTimeout(1500 + (text.length / 400) * 30);
    figures[`reply ${index}, ms (under 16)`] = await longestTask(cdp, () => page.waitForTimeout(3000));
  }
  await stopShells();
  await gateway.stop();
  return figures;
}

export const cases = [
  ...[5, 100].map((bots) => ({
    name: `a window shows its ${bots} Bots, before any answer of the gateway`,
    run: () => snapshot(bots),
  })),
  { name: "replies of 25,000 characters end one after the other, longest task", run: ending },
];
