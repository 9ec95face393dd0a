import type { WindowEvents } from "../desktop.ts";
import type { ChromiumDesktop } from "./index.ts";
import type { Message } from "./pipe.ts";

/** What the program that started the shell sends. */
export type Asked =
  | { id: number; look: true }
  | { id: number; call: number; args: unknown[] }
  | { id: number; connect: true }
  | { browser: Message };

/** What it hears; a function of the stage comes as `{ call }`, a number to call it by. */
export type Answered = { id: number; value?: unknown; error?: string } | { browser: Message };

/** Lets the program that started the shell see the stage, act on it as the person would, and drive the pages. */
export function openStage(
  desktop: ChromiumDesktop,
  send: (answer: Answered) => void,
): (asked: Asked) => void {
  const { browser, stage } = desktop;
  const calls: ((...args: unknown[]) => unknown)[] = [];
  const plain = (value: unknown) =>
    JSON.parse(
      JSON.stringify(value ?? null, (_, part) =>
        typeof part === "function" ? { call: calls.push(part) - 1 } : part,
      ),
    );

  const look = () => ({
    ...stage,
    browser: browser.pid,
    windows: desktop.windows.map((window) => ({
      title: window.options.title,
      query: window.query,
      visible: window.visible,
      bounds: window.bounds,
      minimum: window.minimum,
      floating: window.floating,
      passing: window.passing,
      close: () => window.close(),
      rightClick: (spot: object) =>
        window.tell("contextMenu", { ...emptySpot, ...spot, popUp: (items) => (stage.popUp = items) }),
    })),
    openLink: (url: string) => desktop.tell("link", url),
    activate: () => desktop.tell("activate"),
  });

  const drive = driver(desktop, (message) => send({ browser: message }));

  return async (asked) => {
    if ("browser" in asked) return drive.post(asked.browser);
    try {
      if ("look" in asked) send({ id: asked.id, value: plain(look()) });
      if ("call" in asked) send({ id: asked.id, value: plain(await calls[asked.call]?.(...asked.args)) });
      if ("connect" in asked) send({ id: asked.id, value: await drive.connect() });
    } catch (error) {
      send({ id: asked.id, error: String(error) });
    }
  };
}

const emptySpot: WindowEvents["contextMenu"][0] = {
  link: "",
  media: null,
  source: "",
  alt: "",
  title: "",
  selection: "",
  editable: false,
  can: { undo: true, redo: true, cut: true, copy: true, paste: true, selectAll: true },
  misspelt: "",
  suggestions: [],
  copyPicture() {},
  correct() {},
  learn() {},
  read: async () => "",
  popUp() {},
};

/** A second client on the browser's pipe, with sessions and message numbers of its own. */
function driver({ browser }: ChromiumDesktop, heard: (message: Message) => void) {
  let root = "";
  let sessions = new Set<string>();
  const numbers = new Map<number, number>();

  browser.taps.add((message) => {
    const { id, sessionId = "", method, params } = message;
    if (!sessions.has(sessionId)) return;
    if (method === "Target.attachedToTarget") sessions.add((params as { sessionId: string }).sessionId);
    const number = id && numbers.get(id);
    numbers.delete(id ?? 0);
    if (id && !number) return;
    heard({
      ...message,
      ...(number && { id: number }),
      sessionId: sessionId === root ? undefined : sessionId,
    });
  });

  return {
    async connect(): Promise<void> {
      root = await browser.attach();
      sessions = new Set([root]);
    },
    post(message: Message): void {
      numbers.set(browser.post({ ...message, sessionId: message.sessionId ?? root }), message.id ?? 0);
    },
  };
}
