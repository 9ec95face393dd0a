import type { Clock } from "../../shared/clock.ts";
import type { CallGateway } from "../../shared/methods.ts";
import { cut, record, string } from "../../shared/read.ts";
import type { WatchEvent } from "../../shared/records.ts";
import type { Watch } from "../watch/watch.ts";

/** What a check works with. */
export interface Tools {
  call: CallGateway;
  clock: Clock;
  environment: Readonly<Record<string, string | undefined>>;
  log(line: string): void;
  /** A watch of the check's own, beside that of the windows. */
  watch(emit: (event: WatchEvent) => void): Pick<Watch, "start" | "stop">;
  /** When the session's run is over, or that much time. */
  ended(sessionKey: string, most: number): Promise<void>;
}

/** Writes a line: texts as they are, anything else as JSON of at most that length. */
export const logger =
  (log: (line: string) => void, area: string, most = 400) =>
  (...parts: unknown[]): void =>
    log(
      [`[${area}]`, ...parts.map((part) => (typeof part === "string" ? part : json(part, most)))].join(" "),
    );

export const json = (value: unknown, most: number): string => cut(JSON.stringify(value) ?? "", most);

export const defaultBot = async (call: CallGateway): Promise<string> =>
  string(record(await call("agents.list")).defaultId) || "main";
