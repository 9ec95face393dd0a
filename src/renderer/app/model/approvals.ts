import type { Approval } from "../../../shared/records.ts";

/** The card can be allowed for the rest of a turn: it asks for nothing but a yes, and names no applications. */
export const turnable = ({ mustAsk, candidates, form, access }: Approval): boolean =>
  !(mustAsk || candidates || form || access);

/** Without the cards whose time is over: nobody waits for an answer to them. */
export const stillOpen = (cards: readonly Approval[], now: number): readonly Approval[] =>
  cards.some(({ expiresAt }) => expiresAt <= now) ? cards.filter(({ expiresAt }) => expiresAt > now) : cards;

/** What the person types into a card's form is not lost with the call that asked for it. */
export const lateForm = (card: Approval, now: number): Approval => ({
  ...card,
  expiresAt: Math.min(card.expiresAt, now),
  lapsed: true,
});
