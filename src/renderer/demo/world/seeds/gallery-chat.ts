/*
 * Joins the stretches into one chat on a shared clock.
 */
import type { Message } from "../message.ts";
import { accounts } from "./gallery/accounts.ts";
import { offers } from "./gallery/offers.ts";
import { others } from "./gallery/others.ts";
import { purchases } from "./gallery/purchases.ts";
import type { Stretch } from "./gallery/stretch.ts";
import { travel } from "./gallery/travel.ts";
import { hour, minute } from "./names.ts";

/**
 * The order here is the order in the chat, since `flatMap` does not sort.
 */
const stretches: readonly Stretch[] = [offers, travel, purchases, accounts, others];

/** Every card that a chat can show, each asked for by name. */
export function galleryChat(now: number): Message[] {
  // Steps are minutes from seven hours before `now`; fractions are rounded.
  const at = (step: number) => now - 7 * hour + Math.round(step * minute);
  return stretches.flatMap((stretch) => stretch(at, now));
}
