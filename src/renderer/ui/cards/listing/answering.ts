import { useState } from "react";
import type { Listing } from "../../../app/model/listings.ts";
import type { CardPlace } from "../card-place.ts";
import { useSettled } from "../settled.ts";

export type OneAnswer = ReturnType<typeof useOneAnswer>;

/** One answer for each listing while it is drawn: which button gave it, and whether there is still one to give. */
export function useOneAnswer(listing: Listing, { live, send }: Pick<CardPlace, "live" | "send">) {
  const [given, setGiven] = useState("");
  const off = !live || given !== "";
  const settled = useSettled(live, listing);
  return {
    given,
    off,
    early: !settled,
    async answer(button: string, text: string) {
      if (off || !settled) return;
      setGiven(button);
      if ((await send(text)) === false) setGiven("");
    },
  };
}
