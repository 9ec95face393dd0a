import { cut } from "../../../shared/read.ts";
import { turnPreview } from "../../app/model/fences.ts";
import type { BotLine, CardLine, ChatLine } from "../../app/model/lines.ts";
import { plain } from "../../app/model/text.ts";
import { clockText, daysAhead } from "../../app/model/time.ts";

/** Entry ids to entries. */
type Names = ReadonlyMap<string, { name: string }>;

/** More than two lines of a hover card hold. */
const longest = 200;

const told = new WeakMap<ChatLine, string>();

/** A chat's latest words on one line. */
export function preview(lines: readonly ChatLine[] | undefined, names: Names): string {
  for (let at = (lines?.length ?? 0) - 1; at >= 0; at--) {
    const line = lines![at]!;
    const text = told.get(line) ?? cut(wordsOf(line), longest);
    told.set(line, text);
    if (text === "") continue;
    const speaker = line.role === "bot" && line.speaker && names.get(line.speaker)?.name;
    return speaker ? `${speaker}：${text}` : text;
  }
  return "";
}

function wordsOf(line: ChatLine): string {
  switch (line.role) {
    case "bot":
      return said(line);
    case "user":
      return line.text && `你：${line.text.replace(/\s+/g, " ")}`;
    case "ask":
      return line.ask.question;
    case "form":
      return `请填一下：${line.form.title}`;
    case "sessions":
      return "Claude Code 会话";
    case "turn":
      return turnPreview(line.note);
    case "card":
      return cardWords(line);
    default:
      return "";
  }
}

const said = ({ text }: BotLine): string => text && (plain(text) || "发了一段代码");

function cardWords({ card, attach }: CardLine): string {
  if (attach) return "";
  if (card.kind === "publish") return `模板：${card.title}`;
  return card.kind === "connect" || card.kind === "mcp" ? `连接 ${card.name}` : "卡片";
}

/** When a chat last heard something, as short as can be. */
export function stamp(at: number, now = Date.now()): string {
  const days = -daysAhead(at, now);
  if (days <= 0) return clockText(at).padStart(5, "0");
  if (days === 1) return "昨天";
  const date = new Date(at);
  if (days < 7) return `周${"日一二三四五六"[date.getDay()]}`;
  return `${date.getMonth() + 1}月${date.getDate()}日`;
}
