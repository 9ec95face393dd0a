import { useState } from "react";
import type { CardPlace } from "../card-place.ts";

/** One answer for each listing while it is drawn: which button gave it, and whether there is still one to give. */
export function useOneAnswer({ live, send }: Pick<CardPlace, "live" | "send">) {
  const [given, setGiven] = useState("");
  const off = !live || given !== "";
  return {
    given,
    off,
    async answer(button: string, text: string) {
      if (off) return;
      setGiven(button);
      if ((await send(text)) === false) setGiven("");
    },
  };
}
