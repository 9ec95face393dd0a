import type { WebSocket } from "ws";
import type { Clock } from "../../shared/clock.ts";
import { record, string } from "../../shared/read.ts";
import type { WatchEvent } from "../../shared/records.ts";
import { isLoopback } from "../../shared/setup.ts";
import { readFrame, readNote } from "./frames.ts";

/** Where the gateway of the Bot's browser answers, and what lets a connection in there. */
interface Entrance {
  /** A WebSocket address of the gateway; its path doesn't count. */
  address: string;
  headers(): Promise<Record<string, string>>;
}

interface WatchDeps {
  /** Asks the gateway. */
  call(method: string, params: Record<string, unknown>): Promise<unknown>;
  /** Null while there is no gateway to look at. */
  session(): Entrance | null;
  openSocket(address: string, headers: Record<string, string>): WebSocket;
  emit(event: WatchEvent): void;
  clock: Clock;
}

const endings: Record<number, string> = {
  1000: "已关闭",
  1012: "云电脑正在重启",
  4001: "观看链接过期了",
  4003: "它打开的网址被拦下了，画面停了",
  4004: "它把这个标签页关了",
  4005: "这个浏览器不支持实时画面",
  4006: "聊天连接断了，观看跟着结束",
};

const mostDrops = 3;
const pingEvery = 10_000;

/** Shows the windows what the Bot's browser shows. It only looks: pages that steer it ask the gateway themselves. */
export class Watch {
  readonly #deps: WatchDeps;
  #socket: WebSocket | null = null;
  #stopPings = () => {};
  #watching = false;
  /** The windows that show it. */
  #viewers = new Set<object>();
  /** The one of them in which the person steered it last. */
  #steering: object | undefined;
  /** Counts what was begun: only the newest may tell anything. */
  #run = 0;
  /** Times in a row that the picture went away without a reason. */
  #drops = 0;

  constructor(deps: WatchDeps) {
    this.#deps = deps;
  }

  async start(): Promise<void> {
    this.#watching = true;
    this.#run += 1;
    this.#drops = 0;
    await this.#open(this.#run);
  }

  stop(): void {
    this.#watching = false;
    this.#run += 1;
    this.#close();
  }

  /** Shows it in one window more or less; the picture stops with the last. */
  async show(viewer: object, on: boolean): Promise<void> {
    if (on) {
      this.#viewers.add(viewer);
      return this.start();
    }
    this.#viewers.delete(viewer);
    if (this.#viewers.size === 0) this.stop();
  }

  /** Hears what a window asks of the browser's service. */
  hear(viewer: object, { method, path }: Readonly<Record<string, unknown>>): void {
    if (method === "POST" && (path === "/control" || path === "/operator/input")) this.#steering = viewer;
  }

  /** A window's page is gone, and with it whoever may have taken the browser over there. */
  leave(viewer: object): void {
    if (!this.#viewers.has(viewer)) return;
    void this.show(viewer, false);
    if (this.#steering === viewer) this.#giveBack();
  }

  leaveAll(): void {
    if (!this.#watching) return;
    this.#viewers.clear();
    this.stop();
    this.#giveBack();
  }

  #giveBack(): void {
    const request = { method: "DELETE", path: "/control", timeoutMs: 15_000 };
    this.#deps.call("browser.request", request).catch(() => {});
  }

  async #open(run: number): Promise<void> {
    const { call, session, openSocket, emit } = this.#deps;
    emit({ type: "phase", phase: "opening" });
    const entrance = session();
    if (!entrance) return this.#end("还没连上云电脑");
    try {
      const near = isLoopback(new URL(entrance.address).hostname);
      const body = near
        ? { maxWidth: 2000, maxHeight: 2000, quality: 85 }
        : { maxWidth: 1600, maxHeight: 1000, quality: 72 };
      const request = { method: "POST", path: "/screencast", timeoutMs: 15_000, body };
      const answer = record(await call("browser.request", request));
      if (run !== this.#run) return;
      const { wsPath, url, ...refusal } = record(answer.body ?? answer);
      if (typeof wsPath !== "string") throw new Error(refusalText(refusal));
      if (typeof url === "string") emit({ type: "meta", url });
      const address = castAddress(entrance.address, wsPath);
      const headers = await entrance.headers();
      if (run !== this.#run) return;
      this.#adopt(openSocket(address, address.startsWith("wss:") ? headers : {}), run);
    } catch (error) {
      if (run !== this.#run) return;
      // What took the picture away may have taken the gateway's link, too.
      if (this.#drops > 0) this.#again(run, explain(error));
      else this.#end(explain(error));
    }
  }

  /** The picture before stays until the next one can come. */
  #adopt(socket: WebSocket, run: number): void {
    this.#close();
    this.#socket = socket;
    const current = () => run === this.#run && socket === this.#socket;
    socket.on("open", () => {
      if (current()) this.#ping(socket);
    });
    socket.on("message", (data: Buffer, binary: boolean) => {
      if (!current()) return;
      const frame = binary ? readFrame(data) : null;
      if (frame) this.#drops = 0;
      for (const event of binary ? [frame] : readNote(String(data))) if (event) this.#deps.emit(event);
    });
    socket.on("error", () => {});
    socket.on("close", (code) => {
      if (!current()) return;
      this.#close();
      const reason = endings[code];
      if (reason) this.#end(reason);
      else this.#again(run);
    });
  }

  #ping(socket: WebSocket): void {
    this.#stopPings = this.#deps.clock.after(pingEvery, () => {
      socket.ping(undefined, undefined, () => {});
      this.#ping(socket);
    });
  }

  #again(run: number, reason = `连接断了 ${mostDrops} 次，先关掉，过会儿再看`): void {
    this.#drops += 1;
    if (this.#drops > mostDrops) this.#end(reason);
    else
      this.#deps.clock.after(this.#drops * 1000, () => {
        if (run === this.#run) void this.#open(run);
      });
  }

  #end(reason: string): void {
    this.#deps.emit({ type: "phase", phase: "ended", reason });
  }

  #close(): void {
    this.#stopPings();
    const socket = this.#socket;
    this.#socket = null;
    socket?.close(1000);
  }
}

function refusalText({ code, error, message }: Readonly<Record<string, unknown>>): string {
  if (code === "SCREENCAST_UNSUPPORTED") return endings[4005]!;
  return string(error) || string(message) || "云浏览器没给观看地址";
}

/** The gateway names only a path: the picture comes from nowhere but the gateway itself. */
function castAddress(gateway: string, wsPath: string): string {
  const { pathname, search } = new URL(wsPath, gateway);
  const address = new URL(gateway);
  address.pathname = pathname;
  address.search = search;
  return address.href;
}

function explain(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  if (/no tab|not running|no browser|tab not found|no page/i.test(message)) return "它的浏览器现在没开";
  if (/unknown method/i.test(message)) return "云电脑的版本太旧，还没有浏览器";
  return message;
}
