import type { ReactNode } from "react";
import type { Listing } from "../../app/model/listings.ts";

export interface HotelPageProps {
  listing: Listing;
  /** -1 for all. */
  index: number;
  /** No reply is in progress. */
  live: boolean;
  onBack(): void;
  onPick(index: number): void;
  onSend(text: string): void;
}

/** A hotel of a listing card, or all of them, in place of the chat's list. */
export const HotelPage = (_: HotelPageProps): ReactNode => null;
