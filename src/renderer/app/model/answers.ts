import type { BuyCard, Card, TakeoverCard } from "./cards.ts";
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

/**
 * Since that question the person has said something on another device, where none of these messages was sent: the Bot
 * goes by that.
 */
export function answeredElsewhere(
  lines: readonly ChatLine[],
  question: string,
  own: ReadonlySet<string>,
): boolean {
  const asked = lines.findLastIndex((line) => line.id === question);
  return (
    asked >= 0 &&
    lines.slice(asked + 1).some((line) => line.role === "user" && !line.send && !own.has(line.nonce ?? ""))
  );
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
