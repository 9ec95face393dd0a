import type { Readable } from "node:stream";
import { isRecord, type Raw } from "../shared/read.ts";

/** Hears each record that a program writes as a line of JSON; whatever else it writes is passed over. */
export function hearLines(stream: Readable, hear: (line: Raw) => void): void {
  let begun: string[] = [];
  stream.setEncoding("utf8");
  stream.on("data", (text: string) => {
    const [first = "", ...rest] = text.split("\n");
    begun.push(first);
    if (rest.length === 0) return;
    const lines = [begun.join(""), ...rest];
    begun = [lines.pop() ?? ""];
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
