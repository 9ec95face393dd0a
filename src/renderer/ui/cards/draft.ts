import type { DraftCard } from "../../app/model/cards.ts";

/** The connections through which a Bot can send a draft itself. */
export const draftSenders = { gmail: "Gmail", slack: "Slack" };

/** Under which the page remembers that the person let the Bot send this draft. */
export function draftKey({ to, subject, text }: DraftCard): string {
  let hash = 0;
  for (const letter of `${to}\n${subject}\n${text}`) hash = (hash * 31 + letter.charCodeAt(0)) | 0;
  return `halvex.draft.sent.${hash}`;
}

/** What the person says when the Bot may send the draft, as they have edited it. */
export function draftMessage(sender: string, to: string, subject: string, text: string): string {
  const title = subject.trim();
  return [
    `[发送草稿] 通过 ${sender} 发给 ${to || "（草稿上写的人）"}`,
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
