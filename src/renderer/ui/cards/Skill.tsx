import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";

/** What the Bot has learned, and keeps only if the person agrees. */
export const SkillCard = ({ card, place }: CardProps<"skill">) => (
  <Frame label={`学会了「${card.name}」`}>
    <Head mark="teach" title={`学会了「${card.name}」`} note="草稿，等你确认" />
    {card.note && <Note>{card.note}</Note>}
    <Actions>
      <Choose card={card} place={place} choice="收下" chosen="已收下" tone="main">
        收下
      </Choose>
      <Choose card={card} place={place} choice="不要" chosen="不要了">
        不要
      </Choose>
    </Actions>
  </Frame>
);
