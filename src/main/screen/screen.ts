import { randomUUID } from "node:crypto";
import type { Socket } from "node:net";
import { ScreenFailure, type ScreenHelper } from "../../shared/calls.ts";
import { type Raw, record, string } from "../../shared/read.ts";
import { hearLines } from "../lines.ts";
import {
  available,
  endHelper,
  missing,
  permissionsOf,
  probe,
  reachHelper,
  type ScreenSetting,
  startLimitMs,
  unreachable,
} from "./service.ts";

interface Pending {
  command: string;
  params: Raw;
  timeoutMs: number;
  tries: number;
  done(payload: Raw): void;
  fail(error: ScreenFailure): void;
  /** Ends its time limit. */
  cancel(): void;
}

/** These only look, so they can be sent again when the helper went away before it answered. */
const retryable = new Set(
  "permissions apps observe find ocr image peek snapshot settings".split(" ").map((name) => `screen.${name}`),
);

const closed = () =>
  new ScreenFailure(
    "HELPER_CLOSED",
    "屏幕操作的小程序中途退出了，这一步不知道做没做成：先 screen_observe 看看现在的样子，不要直接重复",
  );

/** The client of the helper that reads and operates other applications; it starts the helper when needed. */
export function createScreen(setting: ScreenSetting): ScreenHelper & {
  stopScreen(): void;
} {
  const { clock } = setting;
  const pending = new Map<string, Pending>();
  let current: Socket | null = null;
  let attempt: Promise<Socket> | null = null;
  /** Counts what the helper has said. */
  let heard = 0;

  function take(id: string): Pending | undefined {
    const entry = pending.get(id);
    entry?.cancel();
    pending.delete(id);
    return entry;
  }

  function failAll(error: ScreenFailure): void {
    for (const id of [...pending.keys()]) take(id)?.fail(error);
  }

  function hear(socket: Socket, { id, ok, payload, code, message }: Raw): void {
    heard += 1;
    const refusal = (otherCode: string, otherwise: string) =>
      new ScreenFailure(string(code) || otherCode, string(message) || otherwise);
    if (id === "hello" && ok !== true) {
      failAll(refusal("PEER_NOT_PERMITTED", "屏幕操作的小程序拒绝了连接"));
      socket.destroy();
      return;
    }
    const entry = take(string(id));
    if (ok === true) entry?.done(record(payload));
    else entry?.fail(refusal("FAILED", "屏幕操作没成功"));
  }

  function left(socket: Socket): void {
    if (current !== socket) return;
    current = null;
    for (const id of [...pending.keys()]) {
      const entry = take(id)!;
      if (retryable.has(entry.command) && entry.tries < 2)
        void send(id, { ...entry, tries: entry.tries + 1 });
      else entry.fail(closed());
    }
  }

  async function reach(): Promise<Socket> {
    const socket = await reachHelper(setting);
    current = socket;
    hearLines(socket, (line) => hear(socket, line));
    socket.on("close", () => left(socket));
    return socket;
  }

  function connected(): Promise<Socket> {
    if (current && !current.destroyed) return Promise.resolve(current);
    attempt ??= reach().finally(() => {
      attempt = null;
    });
    return attempt;
  }

  /** It has said nothing to anybody, not even what it sees: the next call begins another one. */
  function endHanging(): void {
    endHelper(setting, "SIGKILL");
    current?.destroy();
  }

  async function send(id: string, entry: Omit<Pending, "cancel">): Promise<void> {
    let before = Number.NaN;
    const cancel = clock.after(entry.timeoutMs, () => {
      take(id)?.fail(
        new ScreenFailure("TIMEOUT", "屏幕操作超时了，先 observe 看看现在是什么样子，不要直接重复点"),
      );
      if (heard === before && retryable.has(entry.command)) endHanging();
    });
    pending.set(id, { ...entry, cancel });
    try {
      const socket = await connected();
      const { command, params } = entry;
      before = heard;
      if (pending.has(id)) socket.write(`${JSON.stringify({ id, command, params })}\n`);
    } catch (error) {
      take(id)?.fail(error instanceof ScreenFailure ? error : unreachable((error as Error).message));
    }
  }

  const screenCall = (command: string, params: Raw = {}, timeoutMs = 30_000): Promise<Raw> =>
    new Promise((done, fail) => {
      if (!available(setting)) return fail(missing(setting));
      void send(randomUUID(), { command, params, timeoutMs: timeoutMs + startLimitMs, tries: 0, done, fail });
    });

  return {
    screenAvailable: () => available(setting),
    screenCall,
    async screenAccess() {
      if (!available(setting)) return null;
      const told = await screenCall("screen.permissions", {}, 8000).catch(() => null);
      const running = told && permissionsOf(told);
      if (running?.accessibility && running.screenRecording) return running;
      const fresh = await probe(setting);
      if (!fresh || !running || running.screenRecording || !fresh.screenRecording) return fresh ?? running;
      if (!endHelper(setting)) return fresh;
      current?.destroy();
      return { ...fresh, restarted: true };
    },
    stopScreen() {
      failAll(closed());
      current?.destroy();
    },
  };
}
