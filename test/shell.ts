import { type ChildProcess, fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import type { Answered, Asked } from "../src/main/desktop/chromium/remote.ts";
import type { Stage } from "../src/main/desktop/chromium/stage.ts";
import { patience } from "./until.ts";

/** What the shell shows beside its pages; its functions run in the shell. */
export type Look = Stage & {
  browser: number;
  windows: {
    title: string;
    query: Record<string, string>;
    visible: boolean;
    bounds: { x: number; y: number; width: number; height: number };
    minimum: { width: number; height: number };
    floating: boolean;
    passing: boolean;
    close(): Promise<void>;
    rightClick(spot: object): Promise<void>;
  }[];
  openLink(url: string): Promise<void>;
  activate(): Promise<void>;
};

type DistributiveOmit<T, K extends PropertyKey> = T extends unknown ? Omit<T, K> : never;

export type Speak = (method: string, params?: object) => Promise<Record<string, unknown>>;

type Spoken = { id: number; result?: Record<string, unknown>; error?: { message: string } };

/** A run of the real shell, as `npm start` starts it, with nobody before the screen but the test. */
export class Shell {
  readonly exited: Promise<number | null>;
  /** Everything that the shell has written. */
  output = "";
  #process: ChildProcess;
  #asked = new Map<number, (answer: { value?: unknown; error?: string }) => void>();
  #last = 0;
  #browser: Promise<Browser> | null = null;
  #heard: (message: object) => void = () => {};

  constructor({
    program = resolve(".build/shell/main.js"),
    args,
    data,
    environment,
  }: {
    program?: string;
    args: string[];
    data: string;
    environment: object;
  }) {
    this.#process = fork(program, args, {
      silent: true,
      env: {
        ...process.env,
        HALVEX_TOOLKIT: "chromium",
        HALVEX_HEADLESS: process.env.DISPLAY && process.env.HEADED ? "" : "1",
        HALVEX_STAGED: "1",
        HALVEX_DATA: data,
        ...environment,
      },
    });
    for (const stream of [this.#process.stdout, this.#process.stderr])
      stream?.on("data", (text) => {
        this.output += text;
      });
    this.#process.on("message", (message: Answered) => {
      if ("browser" in message) setImmediate(() => this.#heard(message.browser));
      else this.#asked.get(message.id)?.(message);
    });
    this.exited = new Promise((done) => this.#process.once("exit", done));
  }

  get pid(): number {
    return this.#process.pid ?? 0;
  }

  /** What stands beside the pages now. */
  async look(): Promise<Look> {
    return this.#alive(await this.#ask({ look: true })) as Look;
  }

  /** The window's page, once it is there: the main one without a query, others by theirs. */
  async page(query = ""): Promise<Page> {
    this.#browser ??= this.#drive();
    const context = (await this.#browser).contexts()[0];
    const wanted = (page: Page) => {
      const url = page.url();
      return url.startsWith("http") && new URL(url).search === query;
    };
    for (;;) {
      const page = context?.pages().find(wanted);
      if (page) return page;
      await this.#moment();
    }
  }

  /** Speaks to the main window's page by the browser's own protocol, for measures that a driver would spoil. */
  async speak(): Promise<Speak> {
    await this.#connect();
    let last = 0;
    const waiting = new Map<number, (answer: Spoken) => void>();
    this.#heard = (message) => waiting.get((message as Spoken).id)?.(message as Spoken);
    const send = (method: string, params: object, sessionId?: string) =>
      new Promise<Record<string, unknown>>((done, fail) => {
        const id = ++last;
        waiting.set(id, ({ result, error }) => {
          waiting.delete(id);
          if (error) fail(new Error(error.message));
          else done(result ?? {});
        });
        this.#process.send({ browser: { id, method, params, ...(sessionId && { sessionId }) } });
      });
    for (;;) {
      const { targetInfos } = await send("Target.getTargets", {});
      const page = (targetInfos as { type: string; url: string; targetId: string }[]).find(
        ({ type, url }) => type === "page" && url.startsWith("http"),
      );
      if (!page) continue;
      const { sessionId } = await send("Target.attachToTarget", { targetId: page.targetId, flatten: true });
      return (method, params = {}) => send(method, params, String(sessionId));
    }
  }

  async stop(): Promise<void> {
    this.#process.kill("SIGTERM");
    await this.exited;
  }

  #ask(what: DistributiveOmit<Exclude<Asked, { browser: unknown }>, "id">): Promise<unknown> {
    const id = ++this.#last;
    return new Promise((done, fail) => {
      this.#asked.set(id, ({ value, error }) => (error ? fail(new Error(error)) : done(value)));
      this.#process.send({ id, ...what }, (error) => error && fail(error));
    });
  }

  #alive(value: unknown): unknown {
    if (Array.isArray(value)) return value.map((one) => this.#alive(one));
    if (!value || typeof value !== "object") return value;
    if ("call" in value && typeof value.call === "number") {
      const { call } = value;
      return (...args: unknown[]) => this.#ask({ call, args });
    }
    return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, this.#alive(one)]));
  }

  async #connect(): Promise<void> {
    for (;;) {
      const there = await Promise.race([
        this.#ask({ connect: true }).then(
          () => true,
          () => false,
        ),
        this.exited.then(() => false),
      ]);
      if (there) return;
      await this.#moment();
    }
  }

  /** Before the next look for what comes while the shell runs. */
  async #moment(): Promise<void> {
    if (!this.#process.connected) throw new Error(`The shell has ended.\n${this.output}`);
    await new Promise((done) => setTimeout(done, 20));
  }

  async #drive(): Promise<Browser> {
    await this.#connect();
    const transport = {
      send: (message: object) => void this.#process.send({ browser: message }),
      close() {},
      onmessage: undefined as ((message: object) => void) | undefined,
      onclose: undefined,
    };
    this.#heard = (message) => transport.onmessage?.(message);
    const browser = await chromium.connectOverCDP(transport, { noDefaults: true, timeout: 0 });
    browser.contexts()[0]?.setDefaultTimeout(patience);
    return browser;
  }
}

const folders: string[] = [];
const shells: Shell[] = [];

/** Starts the shell; the same data folder means the same person's application. */
export function startShell({
  program = undefined as string | undefined,
  args = [] as string[],
  data = mkdtempSync(join(tmpdir(), "halvex-")),
  environment = {},
} = {}): Shell & { data: string } {
  folders.push(data);
  const shell = Object.assign(new Shell({ program, args, data, environment }), { data });
  shells.push(shell);
  return shell;
}

/** For afterEach: ends what still runs and removes its data. */
export async function stopShells(): Promise<void> {
  await Promise.all(shells.splice(0).map((shell) => shell.stop()));
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
