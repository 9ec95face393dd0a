import type { Listing } from "../../../app/model/listings.ts";
import type { CardPlace, CardProps } from "../card-place.ts";
import { Events } from "./Events.tsx";
import { Flights } from "./Flights.tsx";
import { Itinerary } from "./Itinerary.tsx";
import { Places } from "./Places.tsx";
import { Strip } from "./Strip.tsx";

export interface ListingProps {
  listing: Listing;
  place: CardPlace;
}

/** What a Bot has found to travel with, to stay at, to visit or to buy. */
export function ListingCard({ card: { listing }, place }: CardProps<"listing">) {
  switch (listing.kind) {
    case "events":
      return <Events listing={listing} place={place} />;
    case "flights":
      return <Flights listing={listing} place={place} />;
    case "places":
      return <Places listing={listing} place={place} />;
    case "itinerary":
      return <Itinerary listing={listing} place={place} />;
    default:
      return <Strip listing={listing} place={place} />;
  }
}
