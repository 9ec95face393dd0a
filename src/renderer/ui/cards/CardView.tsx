import type { ComponentType } from "react";
import type { Card } from "../../app/model/cards.ts";
import { type Kind, kind, Loaded } from "./Loaded.tsx";
import type { CardPlace, CardProps } from "./place.ts";

/** By kind: about how tall the card is, and where its code comes from when the first of the kind is shown. */
const kinds: { [K in Card["kind"]]?: Kind<CardProps<K>> } = {
  routine: kind(64, async () => (await import("./Routine.tsx")).RoutineCard),
  suggest: kind(140, async () => (await import("./Suggest.tsx")).SuggestCard),
  skill: kind(140, async () => (await import("./Skill.tsx")).SkillCard),
  task: kind(150, async () => (await import("./Task.tsx")).TaskCard),
};

const link = kind(
  84,
  async () => (await import("./Link.tsx")).LinkCard as ComponentType<CardProps<Card["kind"]>>,
);

/** One card of a chat. */
export const CardView = ({ card, place }: { card: Card; place: CardPlace }) => (
  <Loaded kind={(kinds[card.kind] ?? link) as Kind<CardProps<Card["kind"]>>} props={{ card, place }} />
);
