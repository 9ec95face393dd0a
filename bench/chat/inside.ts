import type { Bench } from "./texts.ts";

export type Side = "bench" | "floor";

declare global {
  var bench: Bench;
  var floor: Bench;
  var measure: ReturnType<typeof inside>;
}

/** Runs in the page before its own scripts, as its source text alone: it may use nothing but the page. */
export function inside() {
  let list: HTMLElement | undefined;
  let reply: Text | undefined;
  const field = document.createElement("textarea");

  /** The least that a page can do with the same texts: plain elements in a list, and a plain field below. */
  globalThis.floor = {
    mount(messages) {
      reply = undefined;
      const page = document.createElement("div");
      page.style.cssText = "position:fixed;inset:0;display:flex;flex-direction:column;background:white";
      list = document.createElement("div");
      list.style.cssText = "flex:1;overflow-y:scroll;padding:12px 24px;white-space:pre-wrap";
      for (const { text } of messages) {
        const element = document.createElement("p");
        element.style.marginTop = "16px";
        element.textContent = text;
        list.append(element);
      }
      page.append(list, field);
      // What else the page shows would go on moving underneath.
      document.body.replaceChildren(page);
      list.scrollTop = list.scrollHeight;
    },

    stream(text) {
      if (!reply) {
        const element = document.createElement("p");
        reply = document.createTextNode("");
        element.append(reply);
        list!.append(element);
      }
      reply.appendData(text);
      list!.scrollTop = list!.scrollHeight;
    },

    end() {},
    type(text) {
      field.focus();
      document.execCommand("insertText", false, text);
    },
  };

  const long: number[] = [];
  new PerformanceObserver((found) => {
    long.push(...found.getEntries().map(({ duration }) => duration));
  }).observe({ type: "longtask" });

  /** Until the next frame is done. */
  const frame = () =>
    new Promise<void>((done) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => done();
        port2.postMessage(0);
      }),
    );

  /** The words stand within the window. */
  function inView(words: string): boolean {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    let last: Node | null = null;
    for (let node = texts.lastChild(); node; node = texts.lastChild()) last = node;
    for (let node = last; node; node = texts.previousNode()) {
      if (!node.textContent?.includes(words)) continue;
      const { top, bottom } = node.parentElement!.getBoundingClientRect();
      return bottom > top && top >= 0 && bottom <= innerHeight;
    }
    return false;
  }

  const measure = {
    /** The tasks that took more than 50 ms. */
    long,

    /** From the call to the end of the first frame that shows the last message. */
    async open(side: Side, messages: Parameters<Bench["mount"]>[0], words: string): Promise<number> {
      await frame();
      const began = performance.now();
      globalThis[side].mount(messages);
      for (let tries = 0; tries < 600; tries++) {
        await frame();
        if (inView(words)) return performance.now() - began;
      }
      throw new Error("the last message did not come into view");
    },

    async stream(side: Side, text: string): Promise<void> {
      const began = performance.now();
      for (let at = 0; at < text.length; at += 6) {
        globalThis[side].stream(text.slice(at, at + 6));
        await new Promise((done) => setTimeout(done, began + (at / 6 + 1) * 40 - performance.now()));
      }
    },

    /** From each key to the end of its frame; `text` streams in meanwhile, a letter with each key. */
    async type(side: Side, count: number, text = ""): Promise<number[]> {
      const times: number[] = [];
      for (let key = 0; key < count; key++) {
        await frame();
        if (text) globalThis[side].stream(text[key % text.length]!);
        const began = performance.now();
        globalThis[side].type("字");
        await frame();
        times.push(performance.now() - began);
      }
      return times;
    },

    /** The scrollbar of the longest list, from its end to its start. */
    scrollbar() {
      const all = [document.documentElement, ...document.querySelectorAll<HTMLElement>("body *")];
      const scrolls = all.filter(
        (box) => box.clientHeight > 200 && /auto|scroll/.test(getComputedStyle(box).overflowY),
      );
      const longest = scrolls.sort((one, other) => other.scrollHeight - one.scrollHeight)[0]!;
      const { right, top, bottom } = longest.getBoundingClientRect();
      return { x: right - 7, from: bottom - 24, to: top + 20 };
    },
  };
  globalThis.measure = measure;
  return measure;
}
