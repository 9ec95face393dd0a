import { execFile } from "node:child_process";
import { botOf, Failure, type Going } from "../../../shared/calls.ts";

interface Caller extends Partial<Going> {
  sessionKey?: string;
}

/** Runs a script in the system's scripting runner with this input, for whoever calls; answers what it printed. */
export type Jxa = (source: string, input: object, caller?: Caller) => Promise<unknown>;

const seconds = 60;
const mostOutput = 8 * 1024 * 1024;

const refused =
  "需要授权：请在「系统设置 → 隐私与安全性」里允许 Halvex Bot 访问日历、提醒事项，或在「自动化」里允许它控制「备忘录」";

/** Why a run failed that said nothing itself. */
const wordless = ({ code }: Error & { code?: unknown }): string =>
  code === "ENOENT"
    ? "这台电脑上没有能操作日历、提醒事项和备忘录的程序（只有 Mac 有）"
    : code === "ERR_CHILD_PROCESS_STDIO_MAXBUFFER"
      ? "内容太多了，缩小范围再试"
      : `脚本 ${seconds} 秒内没做完，或者中途停了`;

function parsed(out: string): unknown {
  try {
    return JSON.parse(out);
  } catch {
    return { raw: out.trim() };
  }
}

/** Each starts a program; more at once would only hold up the applications that they ask. */
const mostAtOnce = 4;
const longestWait = 15_000;

/** Runs scripts until the signal, which ends those that still run. */
export function jxaRunner(osascript: string, timeout = 1000 * seconds, ended?: AbortSignal): Jxa {
  let running = 0;
  /** By Bot, whose turn comes next first. */
  const waiting = new Map<string, Set<() => void>>();

  function leave(bot: string, next: () => void): void {
    const others = waiting.get(bot);
    others?.delete(next);
    if (others?.size === 0) waiting.delete(bot);
  }

  const begin = (bot: string) =>
    new Promise<void>((done, fail) => {
      if (running < mostAtOnce) {
        running += 1;
        return done();
      }
      const next = () => {
        clearTimeout(timer);
        leave(bot, next);
        done();
      };
      const timer = setTimeout(() => {
        leave(bot, next);
        fail(new Failure("UNAVAILABLE", "同时读写日历、提醒事项和备忘录的太多了，过一会儿再试"));
      }, longestWait);
      const others = waiting.get(bot) ?? new Set();
      waiting.set(bot, others.add(next));
    });

  /** One Bot after the other takes the place, however much one of them asks for. */
  function end(): void {
    const [first] = waiting;
    if (!first) {
      running -= 1;
      return;
    }
    const [bot, calls] = first;
    waiting.delete(bot);
    waiting.set(bot, calls);
    const [next] = calls;
    next?.();
  }

  const run: Jxa = (source, input) =>
    new Promise((done, fail) => {
      if (ended?.aborted) return fail(new Failure("UNAVAILABLE", "Halvex Bot 正在退出"));
      const args = ["-l", "JavaScript", "-e", source, JSON.stringify(input)];
      const limits = { timeout, maxBuffer: mostOutput, killSignal: "SIGKILL", signal: ended } as const;
      execFile(osascript, args, limits, (error, out, complaint) => {
        if (!error) return done(parsed(out));
        const said = complaint.trim() || wordless(error);
        if (/-1743|not authorized/i.test(said)) fail(new Failure("PERMISSION", refused));
        else fail(new Failure("UNAVAILABLE", said.split("\n").at(-1) || "脚本出错了"));
      });
    }).catch((error: Error) => {
      // The system hands on no more to a program, and then doesn't even begin it.
      throw error instanceof Failure ? error : new Failure("INVALID_INPUT", "内容太长了，缩短或者分几次再试");
    });

  return async (source, input, { sessionKey, checkStill } = {}) => {
    await begin(botOf(sessionKey));
    try {
      checkStill?.();
      return await run(source, input);
    } finally {
      end();
    }
  };
}
