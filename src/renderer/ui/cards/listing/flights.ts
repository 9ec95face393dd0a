import { type Listing, type ListingItem, logoService, viaEdge } from "../../../app/model/listings.ts";
import { said, told } from "./listing-texts.ts";

/** The logo that the Bot found, else the one that belongs to the flight number. */
export function logoOf({ logo, flight }: ListingItem): string | undefined {
  if (logo) return logo;
  const code = /^([A-Z\d]{2})\s?\d/.exec(said(flight).toUpperCase())?.[1];
  return code && /[A-Z]/.test(code)
    ? viaEdge(`${logoService}/flights/airline_logos/70px/${code}.png`)
    : undefined;
}

const airlineWords = ({ airline }: ListingItem): string[] =>
  said(airline)
    .toLowerCase()
    .split(/[\s/·、,，&+]+/)
    .filter((word) => word.length > 1);

function sameAirline(one: ListingItem, other: ListingItem): boolean {
  const words = new Set(airlineWords(one));
  return airlineWords(other).some((word) => words.has(word));
}

/** The flights back that go with one of the flights out. */
export function returnsFor({ items, returns = [] }: Listing, out: number): ListingItem[] {
  const paired = returns.some(({ outbound }) => outbound);
  const matching = returns.filter((flight) =>
    paired ? flight.outbound?.includes(String(out)) : sameAirline(items[out]!, flight),
  );
  return matching.length > 0 || paired || out > 0 ? matching : returns;
}

const brief = (value: unknown): string => told(value, 40);

const legOf = ({ from, depart, to, arrive }: ListingItem): string =>
  `${brief(from)} ${brief(depart)}→${brief(to)} ${brief(arrive)}`;

/** A leg is whole: its parts are short already. */
const named = (before: unknown[], leg: string, after: unknown[]): string =>
  [...before.map(brief), leg, ...after.map(brief)].filter(Boolean).join("，");

/** What the person says when no flight back is known that fits. */
export const askReturn = (out: ListingItem, trip = ""): string =>
  `我选去程 ${named([out.airline, out.date], legOf(out), [out.price])}，帮我查能配这班的返程（${trip || "同一趟行程"}）`;

export const bookOne = (out: ListingItem): string =>
  `帮我预订这班：${named([out.airline, out.flight, out.date], legOf(out), [out.cabin, out.price])}`;

export const bookBoth = (out: ListingItem, back: ListingItem): string =>
  `以 ${brief(back.price)} 预订 ${brief(out.airline)} 往返，${legOf(out)} 和 ${legOf(back)}，${brief(out.cabin)}`;

/** Set small behind a time: how many days later the flight arrives. */
export const daysLater = ({ plusDays }: ListingItem): string =>
  typeof plusDays === "number" && plusDays > 0 ? `+${plusDays}` : "";

/** What may be brought along, changed and given back, as far as it is known. */
export const rulesOf = ({ baggage, change, refund }: Record<"baggage" | "change" | "refund", unknown>) =>
  [
    ["行李", said(baggage)],
    ["更改", said(change)],
    ["退款", said(refund)],
  ].filter(([, rule]) => rule !== "") as [label: string, rule: string][];
