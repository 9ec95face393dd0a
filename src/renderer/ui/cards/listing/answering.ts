import { useState } from "react";
import { texts } from "../../../../shared/read.ts";
import { useWords } from "../../kit/words.ts";
import type { CardPlace } from "../card-place.ts";
import { useSettled } from "../settled.ts";

export type Answers = ReturnType<typeof useAnswers>;

const none: string[] = [];

/**
 * What the person asks for of all that is offered, nothing while the Bot is still to get another. What they book they
 * `answer` once; what they `ask` they may ask again after a look elsewhere.
 */
export function useAnswers(offered: unknown, { live, send }: Pick<CardPlace, "live" | "send">) {
  const [given, setGiven] = useWords("given", none, texts);
  const [asked, setAsked] = useState(none);
  const [going, setGoing] = useWords("going", false);
  const settled = useSettled(live, offered);
  const isGiven = (text: string) => given.includes(text) || asked.includes(text);
  const isOff = (text: string) => !live || going || isGiven(text);
  const saying = (mark: typeof setAsked) => async (text: string) => {
    if (isOff(text) || !settled) return;
    setGoing(true);
    mark((before) => [...before, text]);
    const arrived = await send(text);
    setGoing(false);
    if (arrived === false) mark((before) => before.filter((one) => one !== text));
  };
  return { isGiven, isOff, early: !settled, answer: saying(setGiven), ask: saying(setAsked) };
}
