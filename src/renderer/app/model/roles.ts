import { cut } from "../../../shared/read.ts";
import { turnPreview } from "./fences.ts";
import type { BotLine, CardLine, ChatLine } from "./lines.ts";
import { plain } from "./text.ts";

/** What a line of that role means to the person. */
interface Meaning<L> {
  /** It counts as unread, until it was seen. */
  unread: boolean;
  /** It is news to who comes back to the chat. */
  news: boolean;
  /** Whether the chat shows it; always unless told otherwise. */
  drawn?(line: L): boolean;
  /** What the list of chats says of it; nothing where it says what came before. */
  preview?(line: L): string;
  /** What the Bot waits for the person to do, when it is the last line. */
  waits?(line: L): string | undefined;
}

type Line<R> = Extract<ChatLine, { role: R }>;

const roles: { [R in ChatLine["role"]]: Meaning<Line<R>> } = {
  user: { unread: false, news: false, preview: ({ text }) => text && `你：${text.replace(/\s+/g, " ")}` },
  bot: { unread: true, news: true, preview: saidBy },
  ask: { unread: true, news: true, preview: questionWords, waits: questionWords },
  form: {
    unread: true,
    news: true,
    preview: formWords,
    waits: (line) => (line.answered ? undefined : formWords(line)),
  },
  sessions: { unread: true, news: true, preview: () => "Claude Code 会话" },
  turn: { unread: true, news: true, preview: ({ note }) => turnPreview(note) },
  card: { unread: false, news: true, preview: cardWords },
  thread: { unread: false, news: false },
  notice: { unread: false, news: false },
  device: { unread: false, news: false, drawn: ({ use }) => !use.command.startsWith("screen.") },
  steps: { unread: false, news: false, drawn: () => false },
};

const meaningOf = ({ role }: ChatLine) => roles[role] as Meaning<ChatLine>;

export const countsAsUnread = (line: ChatLine): boolean => meaningOf(line).unread;
export const isNews = (line: ChatLine): boolean => meaningOf(line).news;
export const isDrawn = (line: ChatLine): boolean => meaningOf(line).drawn?.(line) ?? true;
export const previewOf = (line: ChatLine): string => meaningOf(line).preview?.(line) ?? "";
export const waitsFor = (line: ChatLine): string | undefined => meaningOf(line).waits?.(line);

function saidBy({ text }: BotLine): string {
  return text && (plain(text) || "发了一段代码");
}

/** A menu takes no more of it. */
function questionWords({ ask }: Line<"ask">): string {
  return cut(ask.question, 200);
}

function formWords({ form }: Line<"form">): string {
  return `请填一下：${form.title}`;
}

function cardWords({ card, attach }: CardLine): string {
  if (attach) return "";
  if (card.kind === "publish") return `模板：${card.title}`;
  return card.kind === "connect" || card.kind === "mcp" ? `连接 ${card.name}` : "卡片";
}
