import type { Ticket } from "../../../app/model/results.ts";

const few = 8;

const byDate = (one: Ticket, other: Ticket): number =>
  one.date < other.date ? -1 : one.date > other.date ? 1 : 0;

/** The tickets as they stand on the card: those to come by date, the latest of the others by year. */
export function ticketsShown(items: readonly Ticket[], expanded: boolean) {
  const upcoming = items.filter(({ status }) => status === "upcoming").sort(byDate);
  const others = items.filter(({ status }) => status !== "upcoming").sort((one, other) => byDate(other, one));
  const shown = expanded ? others : others.slice(0, Math.max(0, few - upcoming.length));
  const years = new Map<string, Ticket[]>();
  for (const ticket of shown) {
    const year = ticket.date.slice(0, 4);
    years.set(year, [...(years.get(year) ?? []), ticket]);
  }
  return { upcoming, years: [...years], hidden: shown.length < others.length };
}
