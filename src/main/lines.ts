import type { Readable } from "node:stream";
import { isRecord, type Raw } from "../shared/read.ts";

/** No picture is larger; whoever writes more without an end must not fill the memory. */
const longest = 64_000_000;

/** Hears each record that a program writes as a line of JSON; whatever else it writes is passed over. */
export function hearLines(stream: Readable, hear: (line: Raw) => void): void {
  let begun: string[] = [];
  let length = 0;
  stream.setEncoding("utf8");
  stream.on("data", (text: string) => {
    const [first = "", ...rest] = text.split("\n");
    length += first.length;
    if (length <= longest) begun.push(first);
    else begun = [];
    if (rest.length === 0) return;
    const lines = [begun.join(""), ...rest];
    begun = [lines.pop() ?? ""];
    length = begun[0]!.length;
    for (const line of lines) {
      let said: unknown;
      try {
        said = JSON.parse(line);
      } catch {
        continue;
      }
      if (isRecord(said)) hear(said);
    }
  });
}
