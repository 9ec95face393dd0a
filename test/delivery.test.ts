import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import type { Host } from "../src/shared/channels.ts";
import type {} from "./fixtures/bare/page.ts";
import { createRandom } from "./random.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

// Three windows write to their Bots, in chats and threads, while everything that can break does, each time in another
// order. The name of the test says which: SEED plays that one again. MESSAGES asks for a longer run.
declare const halvex: Host;

const count = Number(process.env.MESSAGES ?? 300);
const seed = Number(process.env.SEED) || Date.now() % 1_000_000;

const pages = mkdtempSync(join(tmpdir(), "halvex-pages-"));
const queries = ["", "?solo=analyst", "?quick=1"] as const;
const chats = ["main", "analyst", "digest"];
/** Below messages of these chats; they come with the first window. */
const threads: string[] = [];
const names: Record<string, string> = { main: "知夏", analyst: "阿衡", digest: "小满" };

let gateway: GatewayServer;
let shell: ReturnType<typeof startShell>;

beforeAll(async () => {
  gateway = await startServer();
  await build({
    configFile: false,
    root: new URL("./fixtures/bare", import.meta.url).pathname,
    base: "./",
    logLevel: "error",
    build: { outDir: pages, emptyOutDir: true, target: "chrome123" },
  });
});

afterAll(async () => {
  await stopShells();
  await gateway?.stop();
  rmSync(pages, { recursive: true, force: true });
});

const random = createRandom(seed);
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;

interface Written {
  chat: string;
  text: string;
  /** What the Bot reads of it, but for its files. */
  message: string;
  files: string[];
  /** The life of the window where it was written without a link. */
  offline?: symbol;
}

type Query = (typeof queries)[number];

/** Each window's page, as long as it lives. */
const windows = new Map<Query, { page: Page; life: symbol }>();

const isReady = (page: Page) => page.evaluate(() => bare.store.snapshot().link.phase === "ready");
const allReady = () =>
  until(async () => {
    for (const { page } of windows.values()) expect(await isReady(page)).toBe(true);
  });

async function open(query: Query): Promise<void> {
  const { activate, shortcuts } = await shell.look();
  const other = windows.values().next().value;
  if (query === "?quick=1") await shortcuts["Alt+Space"]?.();
  else if (query) await other?.page.evaluate((id) => halvex.popOut(id), query.slice("?solo=".length));
  else if (other) await activate();
  const page = await shell.page(query);
  await page.waitForFunction(() => "bare" in globalThis);
  windows.set(query, { page, life: Symbol() });
}

async function start(): Promise<void> {
  const environment = { HALVEX_PAGES: pages, HALVEX_JOIN: gateway.switches.code() };
  shell = startShell({ ...(shell && { data: shell.data }), environment });
  for (const query of queries) await open(query);
}

/** The window ends as it stands, and a new one takes its place. */
async function reopen(crash: boolean): Promise<void> {
  const query = pick(queries);
  const { page } = windows.get(query)!;
  windows.delete(query);
  const closed = new Promise((done) => page.once("close", done));
  if (crash) {
    const crashed = new Promise((done) => page.once("crash", done));
    const session = await page.context().newCDPSession(page);
    session.send("Page.crash").catch(() => {});
    await crashed;
  }
  const look = await shell.look();
  const window = look.windows.find((one) => `?${new URLSearchParams(one.query)}` === (query || "?"));
  await window?.close();
  await closed;
  await open(query);
}

const few = () => 1 + Math.floor(random() * 3);
const uploadSteps = ["start", "chunk", "finish"].map((step) => `halvex.upload.${step}`);

const faults: Record<string, () => unknown> = {
  "link cut": () => gateway.switches.cut(),
  "link cut in the midst": () => gateway.switches.cut({ after: 10 * few() }),
  "answer lost": () => gateway.switches.trouble({ at: "chat.send", lose: true, times: 1 }),
  "answer late": () => gateway.switches.trouble({ at: "chat.send", delay: 300, times: few() }),
  "message refused": () => gateway.switches.trouble({ at: "chat.send", refuse: "忙", times: few() }),
  "upload refused": () => gateway.switches.trouble({ at: pick(uploadSteps), refuse: "忙", times: 1 }),
  "upload lost": () => gateway.switches.trouble({ at: pick(uploadSteps), lose: true, times: 1 }),
  async "server restarted"() {
    const downFor = 300 * few();
    gateway.switches.restart({ downFor });
    await wait(downFor + 100);
  },
  "window crashed": () => reopen(true),
  "window closed": () => reopen(false),
  async "application restarted"() {
    windows.clear();
    await shell.stop();
    await start();
  },
};

const beginThread = (chat: string): Promise<string> =>
  windows
    .get("")!
    .page.evaluate(
      async (id) => (await bare.store.replyInThread(id, { id: "1", text: "行程" }, "说说这个"))!,
      chat,
    );

async function write(number: number): Promise<Written> {
  const { page, life } = pick([...windows.values()]);
  const chat = pick([...chats, ...threads]);
  const inThread = threads.includes(chat);
  const mentioned = pick(chats);
  const named = !inThread && mentioned !== chat && random() < 0.4;
  const quote = !inThread && random() < 0.3 ? { id: "", text: `**第 ${number} 条**` } : undefined;
  const files = [
    ...(!inThread && random() < 0.1 ? [`大-${number}.txt`] : []),
    ...(!inThread && random() < 0.2 ? [`小-${number}.txt`] : []),
  ];
  const text = `第 ${number} 句${named ? ` @${names[mentioned]}` : ""}，收到请点赞`;
  const extra = { quote, files, mentions: chats.map((id) => ({ id, name: names[id]! })) };
  const state = await page.evaluate(([id, words, more]) => bare.write(id, words, more), [
    chat,
    text,
    extra,
  ] as const);
  return {
    chat,
    text,
    message: [
      ...(quote ? [`[回复：第 ${number} 条]`] : []),
      text,
      ...(named ? [`[mentions: ${names[mentioned]}=${mentioned}]`] : []),
    ].join("\n"),
    files,
    ...(state === "queued" && { offline: life }),
  };
}

interface Message {
  role: string;
  content: string;
  __vezuzido: { media?: { fileName: string; url: string }[] };
}

/** The person's messages that the gateway holds, by chat. */
async function arrivals(): Promise<Map<string, Message[]>> {
  const { page } = windows.get("")!;
  const read = (chat: string) =>
    page.evaluate(async (id) => {
      const [, agentId = id] = id.split(":");
      const params = { sessionKey: agentId === id ? `agent:${id}:main` : id, agentId, limit: 1e6 };
      const { messages } = (await halvex.call("chat.history", params)) as { messages: Message[] };
      return messages.filter(({ role, content }) => role === "user" && content.includes("收到请点赞"));
    }, chat);
  const all = [...chats, ...threads];
  return new Map(await Promise.all(all.map(async (chat) => [chat, await read(chat)] as const)));
}

const copies = ({ chat, text }: Written, all: Map<string, Message[]>): Message[] =>
  all.get(chat)!.filter(({ content }) => content.includes(text));

const said = (message?: Message) => ({
  message: message?.content,
  files: (message?.__vezuzido.media ?? []).map(({ fileName }) => fileName),
});

/** What the windows still show as not delivered. */
async function left() {
  const all = [...windows.values()].map(async ({ page }) => {
    const lines = await page.evaluate(() => bare.open());
    return lines.map((line) => ({ ...line, page }));
  });
  return (await Promise.all(all)).flat();
}

const settled = () =>
  until(async () => expect((await left()).filter(({ state }) => state !== "failed")).toEqual([]));

test(`${count} messages arrive once each, or stay with their text (SEED=${seed})`, {
  timeout: 12_000 * Math.max(300, count),
  retry: 0, // a message that is lost once is lost
}, async () => {
  const began = Date.now();
  await start();
  await allReady();
  for (const chat of chats.slice(0, 2)) threads.push(await beginThread(chat));
  const written: Written[] = [];
  const played: Record<string, number> = {};
  while (written.length < count) {
    const fault = pick(Object.keys(faults));
    played[fault] = (played[fault] ?? 0) + 1;
    const work = faults[fault]?.();
    if (windows.size === 0) await work;
    for (let more = few() * 4; more > 0 && written.length < count; more--) {
      written.push(await write(written.length));
      if (random() < 0.3) await wait(random() * 50);
    }
    await work;
    if (random() < 0.5) await allReady();
  }
  gateway.switches.calm();
  await allReady();
  await settled();
  await wait(3000); // what closed windows left is being taken over
  await settled();
  const total = Object.values(played).reduce((sum, times) => sum + times, 0);
  const list = Object.entries(played).map(([fault, times]) => `${fault} ${times}×`);

  const failed = await left();
  const first = await arrivals();
  console.log(
    `${count} messages, ${total} faults (${list.join(", ")}), ${failed.length} left as failed, ` +
      `${Math.round((Date.now() - began) / 1000)} s`,
  );
  const stays = ({ chat, text }: Written) => failed.some((line) => line.chat === chat && line.text === text);
  expect(written.filter((one) => copies(one, first).length + Number(stays(one)) !== 1)).toEqual([]);
  const arrived = written.filter((one) => !stays(one));
  expect(arrived.map((one) => said(copies(one, first)[0]))).toEqual(
    arrived.map(({ message, files }) => ({ message, files })),
  );
  for (const life of new Set(arrived.map(({ offline }) => offline)))
    for (const chat of life ? [...chats, ...threads] : []) {
      const own = arrived.filter((one) => one.offline === life && one.chat === chat);
      const places = own.map((one) => first.get(chat)!.indexOf(copies(one, first)[0]!));
      expect(places).toEqual(places.toSorted((one, other) => one - other));
    }

  const { page } = windows.get("")!;
  const media = [...first.values()].flat().flatMap(({ __vezuzido }) => __vezuzido.media ?? []);
  for (const { fileName, url } of media)
    expect(
      await page.evaluate(([name, reference]) => bare.isWhole(name, reference), [fileName, url] as const),
    ).toBe(true);

  for (const { page, chat, id } of failed)
    await page.evaluate(([where, nonce]) => bare.resend(where, nonce), [chat, id] as const);
  await settled();
  const last = await arrivals();
  expect(written.filter((one) => copies(one, last).length !== 1)).toEqual([]);
});

test.each(["window closed", "application ended"])(
  "the last words of a draft stay (%s)",
  { retry: 0 },
  async (end) => {
    const environment = { HALVEX_PAGES: pages };
    const enter = async (data?: string) => {
      const run = startShell({ ...(data && { data }), environment });
      const page = await run.page();
      await page.waitForFunction(() => "bare" in globalThis);
      return { run, page };
    };
    const { run, page } = await enter();
    await page.evaluate(() => bare.store.draft("main", "写到一半"));
    if (end === "window closed") await (await run.look()).windows[0]?.close();
    else await run.stop();
    await run.exited;
    const next = await enter(run.data);
    expect(await next.page.evaluate(() => bare.store.snapshot().drafts.main)).toBe("写到一半");
  },
);
