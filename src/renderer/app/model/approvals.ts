import { isOwnTalk } from "../../../shared/calls.ts";
import type { Approval } from "../../../shared/records.ts";

/**
 * The card can be allowed for the rest of a turn, or together with others: it asks for nothing but a yes, names no
 * applications, and comes from the person's own conversations.
 */
export const turnable = ({ mustAsk, candidates, form, access, sessionKey }: Approval): boolean =>
  !(mustAsk || candidates || form || access) && isOwnTalk(sessionKey);

/** Without the cards whose time is over: nobody waits for an answer to them. */
export const stillOpen = (cards: readonly Approval[], now: number): readonly Approval[] =>
  cards.some(({ expiresAt }) => expiresAt <= now) ? cards.filter(({ expiresAt }) => expiresAt > now) : cards;

/** What the person types into a card's form is not lost with the call that asked for it. */
export const lateForm = (card: Approval, now: number): Approval => ({
  ...card,
  expiresAt: Math.min(card.expiresAt, now),
  lapsed: true,
});
