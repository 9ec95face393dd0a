import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import type { Handlers } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { number, type Raw, string } from "../../shared/read.ts";
import type { DictationEvent } from "../../shared/records.ts";
import type { Window } from "../desktop/desktop.ts";
import type { WindowHandlers } from "../handle.ts";
import { hearLines } from "../lines.ts";

interface DictationSetting {
  platform: string;
  /** The program that listens and writes down what it hears. */
  program: string;
  /** What it is started with besides the language; nothing but in a development run. */
  args?: string[];
  clock: Clock;
  send(event: DictationEvent): void;
}

interface Dictation {
  /** Begins to listen, in place of whoever listens now. */
  startDictation(locale?: string): Promise<string>;
  /** Ends the dictation of this id; without one, whichever runs. Its last words still come. */
  stopDictation(id?: string): void;
  /** Turns the microphone off at once. */
  endDictation(): void;
  /** The page in this window has gone, and nobody would see that it still listens. */
  leave(window: Window): void;
  readonly handlers: Pick<Handlers, "stopDictate">;
  readonly byWindow: Pick<WindowHandlers, "dictate">;
}

function eventOf({ type, text, value, what, code, message }: Raw): Omit<DictationEvent, "id"> | null {
  switch (type) {
    case "ready":
      return { type };
    case "asking":
      return { type, what: what === "speech" ? "speech" : "microphone" };
    case "level":
      return { type, value: number(value) ?? 0 };
    case "partial":
    case "final":
      return { type, text: string(text) };
    case "error":
      return { type, code: string(code) || "FAILED", message: string(message) || "听写没成功" };
    default:
      return null;
  }
}

/** Writes down what the person says, for one window at a time. */
export function createDictation({ platform, program, args = [], clock, send }: DictationSetting): Dictation {
  let running: { id: string; child: ChildProcess } | null = null;
  /** Where the person speaks. */
  let speaker: Window | undefined;

  function stopDictation(id?: string): void {
    if (!running || (id && id !== running.id)) return;
    const { child } = running;
    if (!child.stdin?.writable) return;
    child.stdin.end("stop\n");
    const cancel = clock.after(4000, () => child.kill("SIGKILL"));
    child.once("close", cancel);
  }

  async function startDictation(locale = "zh-CN"): Promise<string> {
    if (platform !== "darwin" || !existsSync(program)) throw new Error("这台电脑上用不了听写");
    stopDictation();
    const id = randomUUID();
    const child = spawn(program, [locale, ...args], { stdio: ["pipe", "pipe", "ignore"] });
    child.stdin.on("error", () => {}); // it may end before it hears that it should
    running = { id, child };
    let over = false;

    /** A dictation ends once, whatever its program still says. */
    function tell(event: Omit<DictationEvent, "id">): void {
      if (over) return;
      over = event.type === "final" || event.type === "error";
      send({ id, ...event });
    }

    hearLines(child.stdout, (line) => {
      const event = eventOf(line);
      if (event) tell(event);
    });
    child.once("close", () => {
      if (running?.id === id) running = null;
      tell({ type: "final", text: "" });
    });
    await new Promise<void>((done, fail) => {
      child.once("spawn", done);
      child.on("error", ({ message }) => {
        over ||= child.pid === undefined;
        fail(new Error(`听写的程序没能打开（${message}）`));
      });
    });
    return id;
  }

  return {
    startDictation,
    stopDictation,
    endDictation: () => running?.child.kill(),
    leave(window) {
      if (window === speaker) stopDictation();
    },
    handlers: { stopDictate: stopDictation },
    byWindow: {
      dictate(from, locale) {
        speaker = from;
        return startDictation(string(locale) || undefined);
      },
    },
  };
}
