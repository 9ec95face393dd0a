import { useState } from "react";
import type { CardPlace } from "../card-place.ts";
import { useSettled } from "../settled.ts";

export type OneAnswer = ReturnType<typeof useOneAnswer>;

/** One answer to what is offered, while it is drawn: which button gave it, and whether there is still one to give. */
export function useOneAnswer(offered: unknown, { live, send }: Pick<CardPlace, "live" | "send">) {
  const [given, setGiven] = useState("");
  const off = !live || given !== "";
  const settled = useSettled(live, offered);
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
