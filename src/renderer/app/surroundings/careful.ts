import { type Surroundings, thisPage, write } from "./surroundings.ts";

// A browser may draw a small picture for hours, and nobody can see that beforehand. Meanwhile the page stands still,
// and it would at each start, for the chat with that picture is there again.

/** Each kind of window has its own. */
const prefix = "halvex.begun.";
/** By then what was to be drawn is there. */
const enough = 20_000;

/** What may be drawn then: nothing of the web. */
const own = "img-src 'self' data: blob:";

let careful = false;
let hold = () => {};

/** This page draws no pictures of others that could hold it. */
export const isCareful = (): boolean => careful;

/** To be called before a drawing of others is shown. */
export const beforeDrawing = (): void => hold();

/**
 * To be called as the page begins: where the one before was ended soon after that or after a drawing, it may have hung.
 * Answers what the person has to know of it.
 */
export function beginCarefully({ storage, clock }: Surroundings = thisPage): string | undefined {
  const key = prefix + location.search;
  careful = storage.getItem(key) !== null;
  const settle = () => storage.removeItem(key);
  let cancel = () => {};
  hold = () => {
    write(storage, key, "1");
    cancel();
    cancel = clock.after(enough, settle);
  };
  hold();
  addEventListener("pagehide", settle);
  document.addEventListener("visibilitychange", () => document.hidden && settle());
  if (!careful) return undefined;
  const policy = document.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = own;
  document.head.append(policy);
  return "上次窗口突然中断了，这次先不显示网上的图片和 SVG。要是它那时没反应，可能有张图片画不完：把那条消息删除，再重新打开就好。";
}
