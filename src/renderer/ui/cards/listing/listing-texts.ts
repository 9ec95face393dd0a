import { mapsSite } from "../../../../shared/defaults.ts";
import { cut } from "../../../../shared/read.ts";
import type { Listing, ListingItem } from "../../../app/model/listings.ts";
import { joined } from "../parts/card-texts.ts";

/** What an item says under a name, as a text; empty where it says nothing. */
export const said = (value: unknown): string =>
  typeof value === "string" ? value : typeof value === "number" ? String(value) : "";

/**
 * The same, where the person's own message repeats it: as much as the card shows, and no end of the quote that it
 * stands in. Whoever wrote the offer speaks to the Bot with the person's voice there.
 */
export function told(value: unknown, most = 80): string {
  const words = said(value).replace(/\s+/g, " ").replaceAll("「", "『").replaceAll("」", "』");
  return words.length > most ? `${cut(words, most)}…` : words;
}

/** The line under an offer's name. */
export function lineOf(kind: string, item: ListingItem): string {
  const price = said(item.price);
  if (kind === "hotels") {
    const { rating, rooms } = item;
    return joined(
      price && `${price}/晚`,
      typeof rating === "number" && `★ ${rating}`,
      typeof rooms === "number" && rooms > 1 && `${rooms} 种房型`,
    );
  }
  if (kind === "cars") {
    const counter = item.payAtCounter === true ? "，柜台支付" : "";
    return joined(price && `${price}/天${counter}`, typeof item.seats === "number" && `${item.seats} 座`);
  }
  return price;
}

const placeOf = ({ lat, lon, name, address }: ListingItem): string =>
  typeof lat === "number" && typeof lon === "number"
    ? `${lat},${lon}`
    : encodeURIComponent([said(name), said(address)].filter(Boolean).join(" "));

/** Where a place is found on the public maps site, and the way to it. */
export const mapsOf = (item: ListingItem): string => `${mapsSite}/maps/search/?api=1&query=${placeOf(item)}`;
export const routeOf = (item: ListingItem): string =>
  `${mapsSite}/maps/dir/?api=1&destination=${placeOf(item)}`;

/** How long a price is still held. */
export function heldText(leftMs: number): string {
  const minutes = Math.ceil(leftMs / 60_000);
  if (minutes < 60) return `价格还有效 ${minutes} 分钟`;
  const hours = Math.ceil(minutes / 60);
  return hours < 48 ? `价格还有效 ${hours} 小时` : `价格还有效 ${Math.ceil(hours / 24)} 天`;
}

/** How many offers there are, shown or not. */
export const countOf = ({ total = 0, items }: Listing): number => Math.max(total, items.length);
