import type { Approval } from "../../../shared/records.ts";

/** The card can be allowed for the rest of a turn: it asks for nothing but a yes, and names no applications. */
export const turnable = ({ mustAsk, candidates, form, access }: Approval): boolean =>
  !(mustAsk || candidates || form || access);

/** Cards of one kind are allowed together. */
export const grantKind = ({ exec, category, app, command }: Approval): string =>
  exec ? "exec" : category === "screen" && app ? `screen|${app.toLowerCase()}` : command;

/** Without the cards whose time is over: nobody waits for an answer to them. */
export const stillOpen = (cards: readonly Approval[], now: number): readonly Approval[] =>
  cards.some(({ expiresAt }) => expiresAt <= now) ? cards.filter(({ expiresAt }) => expiresAt > now) : cards;
