import type { ReactNode } from "react";
import { cardChoices } from "../../../app/model/answers.ts";
import type { Card } from "../../../app/model/cards.ts";
import { Button, type ButtonProps } from "../../kit/Button.tsx";
import type { CardPlace } from "../card-place.ts";
import { useSettled } from "../settled.ts";

interface ChooseProps extends Pick<ButtonProps, "tone" | "size"> {
  card: Card;
  place: CardPlace;
  /** Which of the card's choices it gives. */
  choice: string;
  /** What it says once that was the answer. */
  chosen?: string;
  children: ReactNode;
}

/** Answers a card with one of its fixed texts, once. */
export function Choose({ card, place, choice, chosen, children, ...look }: ChooseProps) {
  const { live, answer, send } = place;
  const text = cardChoices(card)[choice]!;
  const settled = useSettled(live, text);
  return (
    <Button {...look} disabled={!live || answer !== undefined} early={!settled} onClick={() => send(text)}>
      {answer === text ? (chosen ?? children) : children}
    </Button>
  );
}
