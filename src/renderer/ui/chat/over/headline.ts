import { cut } from "../../../../shared/read.ts";

/** What a Bot says when it has nothing to say. */
const silent = new Set(["", "NO_REPLY", "HEARTBEAT_OK"]);

/** The last words of a version, without their marks. */
export function plainHeadline(text: string): string {
  const told = text.replace(/\[\[.*?\]\]/gs, " ").trim();
  const words = told
    .replace(/[#*_`>]/g, "")
    .replace(/\s+/g, " ")
    .trim();
  return silent.has(told) || words === "" ? "（最后一条没有正文）" : cut(words, 80);
}
