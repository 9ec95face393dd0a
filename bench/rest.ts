import { type CDPSession, chromium } from "playwright-core";
import { built, served } from "./chat/measures.ts";
import type {} from "./rest/page.tsx";
import { trace } from "./trace/trace.ts";

const seconds = 5;

/** What a window costs while nobody does anything in it. */
async function cost(browser: CDPSession, page: CDPSession) {
  const spent = async () => {
    const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  };
  const wait = () => new Promise((done) => setTimeout(done, seconds * 1000));
  const before = await spent();
  await wait();
  const share = (100 * ((await spent()) - before)) / seconds;
  const events = await trace(page, ["cc", "benchmark"], wait);
  const shown = events.flatMap(({ name, args }) => {
    const frame = name === "PipelineReporter" ? args?.frame_reporter : undefined;
    return frame?.state.startsWith("STATE_PRESENTED") ? frame.frame_sequence : [];
  });
  return { frames: new Set(shown).size / seconds, share };
}

async function resting() {
  const address = await served(await built("rest"));
  const browser = await chromium.launch({
    executablePath: process.env.HALVEX_BROWSER,
    args: ["--no-sandbox"],
  });
  try {
    const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
    await page.goto(address);
    const field = page.getByRole("textbox").last();
    await field.waitFor();
    const [whole, own] = [await browser.newBrowserCDPSession(), await page.context().newCDPSession(page)];
    const figures: Record<string, number> = {};
    const measure = async (name: string, mostFrames = "", mostShare = "") => {
      await page.waitForTimeout(6000);
      // Figures at rest look around for half a minute first.
      await page.evaluate(() => {
        for (const one of document.getAnimations())
          if (Number.isFinite(one.effect?.getComputedTiming().endTime)) one.finish();
      });
      const { frames, share } = await cost(whole, own);
      figures[`${name}, frames a second${mostFrames}`] = frames;
      figures[`${name}, % of a core${mostShare}`] = share;
      return share;
    };
    await measure("nothing written", " (about 2)");
    await field.click();
    await page.keyboard.type("周三出发");
    await measure("a draft", " (about 2)");
    await page.evaluate(() => rest.work(3));
    const beat = await measure("three Bots at work", " (about 10)", " (under 20)");
    const focus = (on: boolean) =>
      page.evaluate((on) => {
        document.hasFocus = () => on;
        dispatchEvent(new Event(on ? "focus" : "blur"));
      }, on);
    await focus(false);
    await measure("the same behind another window", " (about 2)");
    await focus(true);
    // The beat lets go of what someone else plays.
    await page.evaluate(() => {
      for (const one of document.getAnimations()) one.play();
    });
    const plain = await measure("the same without the beat");
    figures["with the beat / without it (at most 0.25)"] = beat / plain;
    return figures;
  } finally {
    await browser.close();
  }
}

export const cases = [{ name: "a window in which nobody does anything", run: resting }];
