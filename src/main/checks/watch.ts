/*
 * Opens a sample page through the gateway and logs what comes of watching and steering it. Events
 * reach a callback that counts frames and keeps the latest other event, while the requests run one
 * after another; the log lines read those shared variables. Control is taken before the first
 * input and given back after the try block, whether or not a step failed.
 */
import { writeFile } from "node:fs/promises";
import { wait } from "../../shared/clock.ts";
import type { BrowserInput, BrowserParams } from "../../shared/methods/settings.ts";
import { number, record, records } from "../../shared/read.ts";
import type { WatchEvent } from "../../shared/records.ts";
import { messageOf } from "../net/error-texts.ts";
import { logger, type Tools } from "./tools.ts";

const samplePage = "https://example.com/";

/**
 * The condition holds for every T and is there to distribute: Omit then applies to each member of
 * a union, where a plain Omit would keep only the fields they share.
 */
type WithoutTime<T> = T extends unknown ? Omit<T, "timeoutMs"> : never;

/** Whether the Bot's browser can be seen and steered: opens a page there, takes over, scrolls, and follows a link. */
export async function watchcheck({ call, clock, environment, log, watch }: Tools): Promise<void> {
  const say = logger(log, "watchcheck");
  const answerTo = async (request: WithoutTime<BrowserParams>): Promise<unknown> => {
    const answer = await call("browser.request", { ...request, timeoutMs: 30_000 } as BrowserParams);
    // An answer without a body is passed on whole.
    return record(answer).body ?? answer;
  };
  const ask = async (request: WithoutTime<BrowserParams>) => record(await answerTo(request));
  const input = (one: BrowserInput) =>
    ask({ method: "POST", path: "/operator/input", body: { inputs: [one] }, query: { operatorInput: true } });

  let frames = 0;
  let latest: WatchEvent | undefined;
  let taken = false;
  const watching = watch((event) => {
    if (event.type !== "frame") {
      latest = event;
      return say("event", event);
    }
    frames += 1;
    // Later frames only count; decoding and logging are for the first.
    if (frames > 1) return;
    const { url, cssWidth, cssHeight, pixelWidth, pixelHeight } = event;
    const jpeg = Buffer.from(event.jpeg, "base64");
    const { HALVEX_FRAME: file } = environment;
    if (file) writeFile(file, jpeg).catch((error) => say("failed", messageOf(error)));
    say("first frame", {
      bytes: jpeg.length,
      url,
      css: [cssWidth, cssHeight],
      pixels: [pixelWidth, pixelHeight],
    });
  });

  try {
    const { targetId, url } = await ask({ method: "POST", path: "/tabs/open", body: { url: samplePage } });
    say("tabs/open", { targetId, url });
    // Not awaited, so the eight seconds below run whether or not the start has settled.
    void watching.start();
    await wait(clock, 8000);
    say("frames in 8s", frames, latest);

    say("control get", await ask({ method: "GET", path: "/control" }));
    // Set before the request, so control is given back even when taking it fails.
    taken = true;
    say("control take", await ask({ method: "POST", path: "/control" }));
    say("pagedown", await input({ kind: "press", key: "PageDown" }));
    await wait(clock, 1200);

    const shot = await ask({ method: "POST", path: "/screenshot", body: { labels: true, type: "jpeg" } });
    const annotations = records(shot.annotations);
    say("annotations", annotations.length, annotations.slice(0, 4));
    const link = annotations.find(({ role }) => role === "link");
    if (link) {
      const box = record(link.box);
      // The centre of a side, with a missing number as 0: from 100 and size 41 give 120.5, rounded
      // to 121.
      const middle = (from: unknown, size: unknown) =>
        Math.round((number(from) ?? 0) + (number(size) ?? 0) / 2);
      const point = { x: middle(box.x, box.width), y: middle(box.y, box.height) };
      say("click", point, await input({ kind: "clickCoords", ...point }));
      await wait(clock, 3500);
      const open = await answerTo({ method: "GET", path: "/tabs" });
      const tabs = records(record(open).tabs ?? open);
      say("url after", tabs.find((tab) => tab.targetId === targetId)?.url, "frames", frames);
    }
  } catch (error) {
    say("failed", messageOf(error));
  }
  // Catches its own failure, so that the watch is stopped after it in either case.
  if (taken)
    await ask({ method: "DELETE", path: "/control" })
      .then((answer) => say("control give", answer))
      .catch((error) => say("failed", messageOf(error)));
  watching.stop();
}
