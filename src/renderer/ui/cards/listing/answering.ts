import { texts } from "../../../../shared/read.ts";
import { useWords } from "../../kit/words.ts";
import type { CardPlace } from "../card-place.ts";
import { useSettled } from "../settled.ts";

export type Answers = ReturnType<typeof useAnswers>;

const none: string[] = [];

/** What the person asks for of all that is offered: each thing once, and none while the Bot is still to get another. */
export function useAnswers(offered: unknown, { live, send }: Pick<CardPlace, "live" | "send">) {
  const [given, setGiven] = useWords("given", none, texts);
  const [going, setGoing] = useWords("going", false);
  const settled = useSettled(live, offered);
  const isGiven = (text: string) => given.includes(text);
  const isOff = (text: string) => !live || going || isGiven(text);
  return {
    isGiven,
    isOff,
    early: !settled,
    async answer(text: string) {
      if (isOff(text) || !settled) return;
      setGoing(true);
      setGiven((before) => [...before, text]);
      const arrived = await send(text);
      setGoing(false);
      if (arrived === false) setGiven((before) => before.filter((one) => one !== text));
    },
  };
}
