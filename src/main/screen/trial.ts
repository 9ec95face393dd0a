import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Failure, type InvokeResult, type ScreenHelper } from "../../shared/calls.ts";
import { jsonRecord } from "../../shared/read.ts";

const limit = 150_000;

/** One call of the screen helper, asked for on the command line. */
interface Trial {
  command: string;
  /** JSON. */
  params: string;
  /** The file that gets the outcome. */
  out: string;
}

/** Reads `--screen <command> <parameters> --out <file>`; null for any other start. */
export function readTrial(args: string[], folder = tmpdir()): Trial | null {
  const after = (option: string) => {
    const rest = args.includes(option) ? args.slice(args.indexOf(option) + 1) : [];
    const end = rest.findIndex((arg) => arg.startsWith("--"));
    return end < 0 ? rest : rest.slice(0, end);
  };
  if (!args.includes("--screen")) return null;
  const [command = "", params = ""] = after("--screen");
  const [out = join(folder, "halvex-demo-screen.json")] = after("--out");
  return { command, params, out };
}

async function call({ screenCall }: Pick<ScreenHelper, "screenCall">, { command, params }: Trial) {
  const given = params ? jsonRecord(params) : {};
  if (!given) throw new Failure("INVALID_INPUT", "参数不是一个 JSON 对象");
  return screenCall(command, given, limit);
}

/** Makes the call and writes down what came of it. */
export async function tryScreen(helper: Pick<ScreenHelper, "screenCall">, trial: Trial): Promise<void> {
  const outcome: InvokeResult = await call(helper, trial).then(
    (payload) => ({ ok: true, payload }),
    ({ code = "FAILED", message }) => ({ ok: false, code, message }),
  );
  await writeFile(trial.out, JSON.stringify(outcome, null, 2));
}
