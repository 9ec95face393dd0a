import {
  type ChannelReply,
  channels,
  isPush,
  type Pushes,
  type PushKey,
  type RequestKey,
  type Requests,
} from "../shared/channels.ts";
import type { Desktop, Window } from "./desktop/desktop.ts";

/** A large value that stands written as JSON in UTF-8 already: the shell passes it on unread. */
export class Written<T> {
  declare readonly value?: T;
  constructor(readonly json: Uint8Array) {}
}

type Answer<T> = T | Written<T>;

/** The handlers of the shell. */
export type ShellHandlers = {
  [K in RequestKey]: (
    ...args: Parameters<Requests[K]>
  ) => Answer<ReturnType<Requests[K]>> | Promise<Answer<ReturnType<Requests[K]>>>;
};

/** Handlers that depend on which window asks. */
export type WindowHandlers = {
  [K in RequestKey]: (from: Window, ...args: Parameters<Requests[K]>) => ReturnType<ShellHandlers[K]>;
};

type Run = (...args: unknown[]) => unknown;

async function reply(run: Run, args: unknown[]): Promise<ChannelReply> {
  try {
    const value = await run(...args);
    return value instanceof Written ? { ok: true, json: value.json } : { ok: true, value };
  } catch (error) {
    return { ok: false, message: error instanceof Error ? error.message : String(error) };
  }
}

const missing = () => {
  throw new Error("这个版本还做不到这件事");
};

/** Answers every request of the window pages, once for the run of the shell. */
export function handle(
  desktop: Pick<Desktop, "answer">,
  handlers: Partial<ShellHandlers>,
  byWindow: Partial<WindowHandlers> = {},
): void {
  for (const key of Object.keys(channels) as (RequestKey | PushKey)[]) {
    if (isPush(key)) continue;
    const windowed = byWindow[key] as Run | undefined;
    const run = (handlers[key] as Run | undefined) ?? missing;
    desktop.answer(channels[key], (from, ...args) =>
      windowed ? reply(windowed, [from, ...args]) : reply(run, args),
    );
  }
}

/** Tells every open window, hidden ones too. */
export function broadcast<K extends PushKey>(
  desktop: Pick<Desktop, "windows">,
  key: K,
  value: Pushes[K],
): void {
  for (const window of desktop.windows) window.push(channels[key], value);
}
