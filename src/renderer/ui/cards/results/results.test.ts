/*
 * Pins down the short texts on result cards and the split of tickets between shown and hidden. The
 * text helpers get fixed inputs and are compared with whole strings, so a changed sign, space or
 * rounding fails here. The ticket test runs one unsorted list through `ticketsShown` twice, folded
 * and expanded.
 */
import { expect, test } from "vitest";
import type { Ticket } from "../../../app/model/results.ts";
import { compact } from "./counts.ts";
import { dayOf, ticketDay } from "./days.ts";
import { money } from "./Finance.tsx";
import { arrow } from "./parts.tsx";
import { signed, trend } from "./quotes.ts";
import { ticketsShown } from "./tickets.ts";

test("days are named from today, and those of a ticket without a year", () => {
  // Months count from zero, so this is 4 March. It is ten minutes to midnight, yet the 5th must
  // still be tomorrow: the calendar date decides, not the hours between.
  const now = new Date(2026, 2, 4, 23, 50);
  expect(["2026-03-04", "2026-03-05", "2026-03-03", "2026-04-02"].map((day) => dayOf(day, now))).toEqual([
    "今天",
    "明天",
    "3月3日 周二",
    "4月2日 周四",
  ]);
  // An empty or equal end date gives a single day, and an end in the same month leaves out its
  // month.
  expect(
    ["", "2025-03-07", "2025-03-09", "2025-04-02"].map((until) => ticketDay("2025-03-07", until)),
  ).toEqual(["3月7日", "3月7日", "3月7日–9日", "3月7日–4月2日"]);
});

test("numbers and changes in few signs", () => {
  expect([0, 9999, 10_000, 99_999, 123_456].map(compact)).toEqual(["0", "9999", "1.0万", "10.0万", "12万"]);
  expect([money(2000, "CNY"), money(1234.5, "USD"), money(1234.5, ""), money(12, "积分")]).toEqual([
    "¥2,000",
    "$1,235",
    "1,234.5",
    "12",
  ]);
  // Both the typographic minus and the plain hyphen count as a fall, also after a space.
  expect(["−1.2%", " -1.2%", "+3%", "0.0%"].map(arrow)).toEqual(["▼ ", "▼ ", "▲ ", ""]);
  expect([1.6, -0.5, 0].map(signed)).toEqual(["+1.60%", "−0.50%", "0.00%"]);
  // The second argument is the colour of a rise. A fall gets the other one, and no change gets
  // none.
  expect([trend(1, "red"), trend(-1, "red"), trend(1, "green"), trend(0, "red")]).toEqual([
    "red",
    "green",
    "green",
    undefined,
  ]);
});

test("tickets to come are always there, and the latest of the others as far as there is room", () => {
  const tickets = (status: Ticket["status"], ...dates: string[]) =>
    dates.map((date) => ({ status, date }) as Ticket);
  const days = ({ upcoming, years, hidden }: ReturnType<typeof ticketsShown>) => ({
    upcoming: upcoming.map(({ date }) => date),
    years: years.map(([year, tickets]) => [year, tickets.length]),
    hidden,
  });
  // Two upcoming tickets leave six of the eight places. The newest six of the other seven fill
  // them, so the one from 2023 is left out until expanded.
  const items = [
    ...tickets("upcoming", "2027-02-01", "2027-01-01"),
    ...tickets("done", "2024-05-01", "2024-06-01", "2025-01-01", "2025-02-01", "2025-03-01", "2025-04-01"),
    ...tickets("refunded", "2023-01-01"),
  ];
  const upcoming = ["2027-01-01", "2027-02-01"];
  expect(days(ticketsShown(items, false))).toEqual({
    upcoming,
    years: [
      ["2025", 4],
      ["2024", 2],
    ],
    hidden: true,
  });
  expect(days(ticketsShown(items, true))).toEqual({
    upcoming,
    years: [
      ["2025", 4],
      ["2024", 2],
      ["2023", 1],
    ],
    hidden: false,
  });
});
