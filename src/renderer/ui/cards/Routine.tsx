import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { joined } from "./parts/card-texts.ts";
import { Frame, Head } from "./parts/Frame.tsx";

/** A routine that runs. */
export const RoutineCard = ({ card, place }: CardProps<"routine">) => (
  <Frame label={card.name}>
    <Head mark="clock" title={card.name} note={joined(card.when, card.note)}>
      <Choose card={card} place={place} choice="停" chosen="已经说了">
        先停掉
      </Choose>
    </Head>
  </Frame>
);
