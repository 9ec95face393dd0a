import type { BuyCard, Card, TakeoverCard } from "./cards.ts";
import type { Form } from "./fences.ts";
import type { ChatLine } from "./lines.ts";

/** What each choice of a card says to the Bot, by its label. */
export function cardChoices(card: Card): Readonly<Record<string, string>> {
  switch (card.kind) {
    case "publish":
      return {
        发布: `发布「${card.title}」这个模板`,
        详情: `说说「${card.title}」这个模板里都带了什么`,
      };
    case "routine":
      return { 停: `先停掉「${card.name}」这个例行任务` };
    case "suggest":
      return {
        设: `设成例行：「${card.name}」（${card.when}）`,
        不: `「${card.name}」先不要设成例行`,
      };
    case "skill":
      return { 收下: `收下「${card.name}」这个技能`, 不要: `「${card.name}」这个技能先不要了` };
    default:
      return {};
  }
}

/** What the person says when the page that the Bot was stuck at is behind them. */
export const passedText = ({ step, site }: TakeoverCard): string | undefined =>
  ({
    sign_in: `${site} 登录好了，接着做吧`,
    verify: `${site} 的验证过了，接着做吧`,
    blocked: undefined,
  })[step];

const decidesOn = ({ item }: BuyCard, text: string): boolean =>
  /^(?:允许|先不)/.test(text) && text.includes(`「${item}」`);

const isSaid = (line: ChatLine): boolean => line.role !== "user" || !line.send;

const nameOf = (line: ChatLine): string => ("nonce" in line && line.nonce) || line.id;

/** The person's last message that the gateway has, by the name that all of their devices know. */
export function lastSaid(lines: readonly ChatLine[]): string | undefined {
  const last = lines.findLast((line) => line.role === "user" && isSaid(line));
  return last && nameOf(last);
}

/**
 * Why an answer that waited for the link is not to go out: since it was written the person has said something on another
 * device, where none of these messages was sent, and the Bot goes by that; or they have begun the conversation afresh.
 * What they had `said` until then doesn't count: old cards can be answered, too.
 */
export function whyOutdated(
  lines: readonly ChatLine[],
  { answers, said }: { answers: string; said?: string },
  own: ReadonlySet<string>,
  answeredAt: number,
): string | undefined {
  const asked = lines.findLastIndex((line) => line.id === answers && isSaid(line));
  if (asked < 0)
    return lines.filter(isSaid).every(({ at = 0 }) => at > answeredAt)
      ? "这个问题已经不在对话里了"
      : undefined;
  const seen = lines.findLastIndex((line) => nameOf(line) === said);
  const elsewhere = lines
    .slice(Math.max(asked, seen) + 1)
    .some((line) => line.role === "user" && isSaid(line) && !own.has(line.nonce ?? ""));
  return elsewhere ? "这个问题已经在别处答过了" : undefined;
}

/**
 * The text with which the person answered a card, of all that they have said since it came, the latest first. What
 * was said before answers another card, however alike.
 */
export function answerTo(card: Card, said: ReadonlySet<string>): string | undefined {
  if (card.kind === "buy") return [...said].findLast((text) => decidesOn(card, text));
  const replies = card.kind === "takeover" ? [passedText(card)] : Object.values(cardChoices(card));
  return replies.find((text) => text !== undefined && said.has(text));
}

/** Whether a text is a filled-in form, and no other message that followed it. */
export const isFilled = ({ title }: Form, text = ""): boolean => text.startsWith(`【${title}】\n`);

/** The form as the person sent it, of all that they have said since it came. */
export const filledIn = (form: Form, said: ReadonlySet<string>): string | undefined =>
  [...said].find((text) => isFilled(form, text));

/**
 * What the person says by a press on a note of a coding session, or on the board. An approval names the session alone,
 * and counts for whatever that waits for by now: where it was answered or has asked again since, they see that first.
 */
export function saidNow(text: string, asked: ChatLine | undefined, lines: readonly ChatLine[]): string {
  const [, tag] = /^([\da-f]{4}) (?!拒绝$|停$)/.exec(text) ?? [];
  const approves = asked?.role === "sessions" || (asked?.role === "turn" && asked.note.kind === "perm");
  if (!tag || !approves) return text;
  const isOver = lines
    .slice(lines.indexOf(asked) + 1)
    .some(
      (line) =>
        (line.role === "turn" && line.note.tag === tag) ||
        (line.role === "user" && line.send?.state !== "failed" && line.text.startsWith(`${tag} `)),
    );
  return isOver ? "列表" : text;
}
