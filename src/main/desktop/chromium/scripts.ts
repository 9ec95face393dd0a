import { channels, listeners } from "../../../shared/channels.ts";
import { createHost } from "../../../shared/host.ts";

// What runs in each window beside the page. The binding to the shell exists only in an isolated world, so that no
// frame and no script of the page can reach it; the two worlds of the window pass texts as events of a secret name.

/** What the isolated world tells the shell through its binding. */
export type Told =
  | { kind: "started"; focused: boolean }
  | { kind: "bounds" }
  | { kind: "focus"; on: boolean }
  | { kind: "away"; url: string }
  | { kind: "key" }
  | Request
  | { kind: "piece"; id: number; name: string; text: string };

export interface Request {
  kind: "request";
  id: number;
  channel: string;
  args: unknown[];
}

/**
 * A longer text goes before its request, in pieces of so many characters, so that the page can draw and hear meanwhile.
 * In the request stands its name. An answer that is a longer text is fetched by the page, part by part: whole, it would
 * hold the page up, and the browser ends at a message that is too long for it.
 */
export const longText = 2 ** 18;

export const binding = "__tell";

/** Runs in the isolated world of a document that the page shows: the page hears nothing of the keys there. */
export const frameScript = `
addEventListener("keydown", ({ key }) => key === "Escape" && ${binding}("Escape"), true);`;

/** Runs in the isolated world: passes on what the page asks and keeps the page where it is. */
export const guardScript = (secret: string, origin: string) => `
if (top === self && location.origin === ${JSON.stringify(origin)}) {
  const tell = (what) => ${binding}(JSON.stringify(what));
  addEventListener("${secret}>", (event) => ${binding}(event.detail));
  globalThis.__take = (detail) => dispatchEvent(new CustomEvent("${secret}<", { detail }));
  navigation.addEventListener("navigate", (event) => {
    const { url, sameDocument } = event.destination;
    if (sameDocument || url === location.href) return;
    event.preventDefault();
    if (event.downloadRequest === null) tell({ kind: "away", url });
  });
  for (const type of ["keydown", "beforeinput"]) addEventListener(type, () => tell({ kind: "key" }), true);
  for (const type of ["load", "resize"]) addEventListener(type, () => tell({ kind: "bounds" }));
  for (const type of ["focus", "blur"])
    addEventListener(type, (event) => {
      if (event.target !== window) return;
      tell({ kind: "bounds" });
      tell({ kind: "focus", on: type === "focus" });
    });
  tell({ kind: "started", focused: document.hasFocus() });
}`;

/** Runs in the page's own world: hands it the host object. */
export const hostScript = (secret: string, origin: string) => `
if (top === self && location.origin === ${JSON.stringify(origin)}) {
  const asked = new Map();
  const heard = new Map();
  // An answer may still come for a page that stood here before this one.
  let last = Math.floor(Math.random() * 2 ** 52);
  addEventListener("${secret}<", (event) => {
    const { id, reply, channel, value } = JSON.parse(event.detail);
    if (channel) for (const one of [...(heard.get(channel) ?? [])]) one.listener(value);
    const waiting = asked.get(id);
    if (!waiting) return;
    asked.delete(id);
    if (!reply.ok) waiting.fail(new Error(reply.message));
    else if (reply.paths) fetched(reply).then(waiting.done, waiting.fail);
    else waiting.done(reply.value);
  });
  const fetched = async ({ paths, json }) => {
    let text = "";
    let coming = fetch(paths[0]);
    for (let next = 1; next <= paths.length; next++) {
      const part = await coming;
      if (next < paths.length) coming = fetch(paths[next]);
      text += await part.text();
    }
    return json ? JSON.parse(text) : text;
  };
  const tell = (detail) => dispatchEvent(new CustomEvent("${secret}>", { detail }));
  const pause = () => new Promise((done) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => { port1.close(); done(); };
    port2.postMessage(0);
  });
  const request = async (id, channel, args) => {
    const long = new Map();
    const detail = JSON.stringify({ kind: "request", id, channel, args }, (_, value) => {
      if (typeof value !== "string" || value.length <= ${longText}) return value;
      const name = "${secret}" + long.size;
      long.set(name, value);
      return name;
    });
    for (const [name, text] of long) {
      for (let at = 0; at < text.length; at += ${longText}) {
        tell(JSON.stringify({ kind: "piece", id, name, text: text.slice(at, at + ${longText}) }));
        await pause();
      }
    }
    tell(detail);
  };
  globalThis.halvex = (${createHost})("desktop", ${JSON.stringify(channels)}, ${JSON.stringify(listeners)}, {
    invoke: (channel, args) => new Promise((done, fail) => {
      asked.set(++last, { done, fail });
      request(last, channel, args).catch(fail);
    }),
    subscribe: (channel, listener) => {
      const one = { listener };
      if (!heard.has(channel)) heard.set(channel, new Set());
      heard.get(channel).add(one);
      return () => heard.get(channel).delete(one);
    },
  });
}`;
