import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";

/** A routine that the Bot proposes. */
export const SuggestCard = ({ card, place }: CardProps<"suggest">) => (
  <Frame label={`建议设个例行：${card.name}`}>
    <Head mark="clock" title={`建议设个例行：${card.name}`} note={card.when} />
    {card.note && <Note>{card.note}</Note>}
    <Actions>
      <Choose card={card} place={place} choice="设" chosen="已经说了" tone="main">
        设成例行
      </Choose>
      <Choose card={card} place={place} choice="不" chosen="先不设">
        先不要
      </Choose>
    </Actions>
  </Frame>
);
