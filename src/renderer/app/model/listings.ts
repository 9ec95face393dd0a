import { cloudService } from "../../../shared/defaults.ts";
import {
  filled,
  flag,
  given,
  isRecord,
  jsonRecord,
  list,
  number,
  numeric,
  type Raw,
  record,
  records,
  secureAddress,
  shape,
  text,
  webAddress,
} from "../../../shared/read.ts";
import { equal } from "./same.ts";

const kinds = ["flights", "hotels", "cars", "places", "products", "events", "itinerary"] as const;

/** One offer, with whatever members the Bot wrote: texts are never empty, numbers finite. */
export interface ListingItem {
  [member: string]: string | number | boolean | string[] | undefined;
  image?: string;
  logo?: string;
  url?: string;
  website?: string;
  images?: string[];
  /** Bookable times or dates. */
  slots?: string[];
  /** The places in `items` of the flights out that this return flight pairs with. */
  outbound?: string[];
}

/** One offer of a listing, or all of them. */
export type Entry = ListingItem | "all";

/** What one offer is told from another by, however its price and the list change. */
const naming = ["name", "address", "airline", "flight", "date", "from", "to", "depart", "arrive", "cabin"];

/** An offer as the list has it now; nothing where it is gone, or can't be told from others. */
export function stillIn(items: readonly ListingItem[], wanted: ListingItem): ListingItem | undefined {
  const alike = items.filter((item) =>
    naming.every((one) => !item[one] || !wanted[one] || item[one] === wanted[one]),
  );
  return alike.length === 1 ? alike[0] : alike.find((item) => equal(item, wanted));
}

export interface Listing {
  kind: (typeof kinds)[number];
  title: string;
  subtitle: string;
  source: string;
  /** How many offers were found, shown or not. */
  total?: number;
  items: ListingItem[];
  returns?: ListingItem[];
  returnTitle?: string;
  returnSubtitle?: string;
  booking?: Booking;
  more?: { label: string; prompt: string };
}

type Measured = number | null;

/** Times are the place's own; temperatures in degrees Celsius. */
export interface Weather {
  place?: string;
  /** Today first. */
  days: {
    date?: string;
    code?: Measured;
    min?: Measured;
    max?: Measured;
    pop?: Measured;
    rise?: string;
    set?: string;
  }[];
  now: {
    code?: Measured;
    /** 0 at night. */
    day?: Measured;
    temp?: Measured;
    feels?: Measured;
    wind?: Measured;
    humidity?: Measured;
  };
  /** An entry per hour from `start` on. */
  hours: { start?: string; temp?: Measured[]; pop?: Measured[]; day?: Measured[]; code?: Measured[] };
  local?: string;
  focus?: number;
  source?: string;
  at?: number;
  tz?: string;
}

/** The offers of a call's input, or of its result. */
export function listingOf(input: unknown): Listing | undefined {
  const raw = record(input);
  const named = text(raw.kind);
  const kind = kinds.find((known) => known === named);
  if (!kind) return undefined;
  const items = itemsOf(raw.items, kind);
  if (items.length === 0) return undefined;
  const returns = kind === "flights" ? itemsOf(raw.returns, kind) : [];
  const total = number(raw.total);
  const more = record(raw.more);
  const label = words(more.label, 20);
  const prompt = words(more.prompt, 200);
  return {
    kind,
    title: words(raw.title, 80),
    subtitle: words(raw.subtitle, 120),
    source: words(raw.source, 40),
    ...(total !== undefined && { total }),
    items,
    ...(returns.length > 0 && {
      returns,
      returnTitle: words(raw.returnTitle, 80),
      returnSubtitle: words(raw.returnSubtitle, 120),
    }),
    ...(kind === "itinerary" && { booking: isRecord(raw.booking) ? readBooking(raw.booking) : {} }),
    ...(label && prompt && { more: { label, prompt } }),
  };
}

/** A text, trimmed and cut, or a number in its plain form. */
const words = (value: unknown, length: number): string =>
  number(value) === undefined ? text(value, length) : String(value);

const wholeAddress = (value: unknown): string => webAddress(value, Number.POSITIVE_INFINITY);

const detail = (value: unknown): string | undefined => words(value, 160) || undefined;

const readBooking = shape({
  total: detail,
  base: detail,
  taxes: detail,
  fare: detail,
  fareNote: detail,
  baggage: detail,
  change: detail,
  refund: detail,
  expired: flag,
  /** Until when the price is held. */
  validUntil: number,
  url: given(wholeAddress),
});

type Booking = Partial<ReturnType<typeof readBooking>>;

function itemsOf(value: unknown, kind: Listing["kind"]): ListingItem[] {
  const needed = kind === "flights" || kind === "itinerary" ? ["airline", "depart", "arrive"] : ["name"];
  const items = records(value, 12)
    .map(itemOf)
    .filter((item) => needed.every((member) => item[member]));
  return kind === "hotels" ? items.map(withoutNight) : items;
}

const perNight = /\s*(?:\/\s*(?:晚|夜|night)|每晚|per night)\s*起?$/i;

const withoutNight = (hotel: ListingItem): ListingItem =>
  typeof hotel.price === "string" ? { ...hotel, price: hotel.price.replace(perNight, "") } : hotel;

const itemOf = (raw: Raw): ListingItem =>
  filled(
    Object.fromEntries(
      Object.entries(raw).map(([name, value]) => [name, (members.get(name) ?? plainMember)(value)]),
    ),
  );

type Member = (value: unknown) => ListingItem[string];

const plainMember: Member = (value) =>
  typeof value === "boolean" ? value : (number(value) ?? text(value, 160));

const pictureAddress = (value: unknown): string => secureAddress(value, Number.POSITIVE_INFINITY);

const picture: Member = (value) => viaEdge(pictureAddress(value));

const some = (texts: string[]): string[] | undefined => (texts.length > 0 ? texts : undefined);

/** A position off the earth is none: the way to it on a map would never end. */
const degrees =
  (most: number): Member =>
  (value) =>
    Math.abs(number(value) ?? Number.NaN) <= most ? number(value) : undefined;

const members = new Map<string, Member>([
  ["lat", degrees(90)],
  ["lon", degrees(180)],
  ["image", picture],
  ["logo", picture],
  ["url", wholeAddress],
  ["website", wholeAddress],
  [
    "images",
    (value) =>
      some(
        list(value)
          .map(pictureAddress)
          .filter((address) => address !== "")
          .slice(0, 9)
          .map(viaEdge),
      ),
  ],
  [
    "slots",
    (value) =>
      some(
        list(value)
          .map((slot) => words(slot, 12))
          .filter((slot) => slot !== "")
          .slice(0, 8),
      ),
  ],
  [
    "outbound",
    (value) =>
      some(
        (Array.isArray(value) ? value : [value])
          .map((index) => numeric(index) ?? -1)
          .filter((index) => Number.isInteger(index) && index >= 0)
          .map(String),
      ),
  ],
]);

/** Serves the airlines' logos. */
export const logoService = "https://www.gstatic.com";

const photoHost = /^lh\d\.googleusercontent\.com$/;

/** Some picture hosts don't serve a page of ours: their pictures come through the cloud service. */
export function viaEdge<T extends string | undefined>(address: T): T | string {
  if (!address) return address;
  try {
    const { origin, host, pathname } = new URL(address);
    const logo = origin === logoService && pathname.startsWith("/flights/airline_logos/");
    return logo || photoHost.test(host) ? `${cloudService}/img?u=${encodeURIComponent(address)}` : address;
  } catch {
    return address;
  }
}

type Check = (value: unknown) => boolean;

const written: Check = (value) => typeof value === "string";
const reading: Check = (value) => value === null || typeof value === "number";
const readings: Check = (value) => Array.isArray(value) && value.every(reading);

const forecast = {
  place: written,
  local: written,
  focus: Number.isInteger,
  source: written,
  at: Number.isFinite,
  tz: written,
};
const daily = {
  date: written,
  code: reading,
  min: reading,
  max: reading,
  pop: reading,
  rise: written,
  set: written,
};
const current = {
  code: reading,
  day: reading,
  temp: reading,
  feels: reading,
  wind: reading,
  humidity: reading,
};
const hourly = { start: written, temp: readings, pop: readings, day: readings, code: readings };

/** The record itself, or a copy without its members of the wrong type. */
function sound(raw: Raw, checks: Record<string, Check>): Raw {
  const wrong = Object.keys(checks).filter((name) => raw[name] !== undefined && !checks[name]!(raw[name]));
  if (wrong.length === 0) return raw;
  return Object.fromEntries(Object.entries(raw).filter(([name]) => !wrong.includes(name)));
}

/** The weather that the text of a tool's result holds. */
export function weatherFromResult(result: string): Weather | undefined {
  const weather = jsonRecord(result)?.weather;
  if (!isRecord(weather) || !isRecord(weather.now) || !isRecord(weather.hours)) return undefined;
  const days = records(weather.days);
  if (days.length === 0) return undefined;
  return {
    ...sound(weather, forecast),
    days: days.map((day) => sound(day, daily)),
    now: sound(weather.now, current),
    hours: sound(weather.hours, hourly),
  };
}
