import type { DraftCard } from "./cards.ts";
import type { ChatLine } from "./lines.ts";

/** The connections through which a Bot can send a draft itself. */
export const draftSenders = { gmail: "Gmail", slack: "Slack" };

const someone = "（草稿上写的人）";

/** Under which the page remembers that the person let the Bot send this draft. */
export function draftKey({ to, subject, text }: DraftCard): string {
  let hash = 0;
  for (const letter of `${to}\n${subject}\n${text}`) hash = (hash * 31 + letter.charCodeAt(0)) | 0;
  return `halvex.draft.sent.${hash}`;
}

const handed = /^\[发送草稿\] 通过 (.*?) 发给 (.*)$/m;

/**
 * The drafts that the person has let the Bot send, each with what they said. It names the sender and the recipient, and
 * has the words as they were edited: of several alike `marked` tells which was sent from here.
 */
export function sentDrafts(
  lines: readonly ChatLine[],
  marked: (card: DraftCard) => boolean,
): Map<ChatLine, string> {
  const sent = new Map<ChatLine, string>();
  for (const [index, line] of lines.entries()) {
    if (line.role !== "user" || line.send?.state === "failed" || !line.text.startsWith("[发送草稿]"))
      continue;
    const [, sender, to] = handed.exec(line.text) ?? [];
    const drafts = lines.slice(0, index).flatMap((line) => {
      if (line.role !== "card" || line.card.kind !== "draft" || sent.has(line)) return [];
      const { card } = line;
      const named = card.send && draftSenders[card.send] === sender && (card.to || someone) === to;
      return named ? [{ line, card }] : [];
    });
    const words = line.text.trim();
    const draft =
      drafts.findLast(({ card }) => draftMessage(sender!, card.to, card.subject, card.text) === words) ??
      drafts.findLast(({ card }) => marked(card)) ??
      drafts.at(-1);
    if (draft) sent.set(draft.line, line.text);
  }
  return sent;
}

/** What the person says when the Bot may send the draft, as they have edited it. */
export function draftMessage(sender: string, to: string, subject: string, text: string): string {
  const title = subject.trim();
  return [
    `[发送草稿] 通过 ${sender} 发给 ${to || someone}`,
    ...(title ? [`主题：${title}`] : []),
    "---",
    text.trim(),
  ].join("\n");
}

/** Opens the draft in the person's mail program; nothing where the recipient is no mail address. */
export function mailAddress(
  { to }: Pick<DraftCard, "to">,
  subject: string,
  text: string,
): string | undefined {
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(to)) return undefined;
  // Encoded whole, the address can name no further recipient.
  const recipient = encodeURIComponent(to).replace("%40", "@");
  return `mailto:${recipient}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(text)}`;
}
