import { execFile } from "node:child_process";
import { Failure } from "../../../shared/calls.ts";

/** Runs a script in the system's scripting runner with this input; answers what it printed. */
export type Jxa = (source: string, input: object) => Promise<unknown>;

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

export const jxaRunner =
  (osascript: string, timeout = 1000 * seconds): Jxa =>
  (source, input) =>
    new Promise((done, fail) => {
      const args = ["-l", "JavaScript", "-e", source, JSON.stringify(input)];
      const limits = { timeout, maxBuffer: mostOutput, killSignal: "SIGKILL" } as const;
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
