import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";

/** A routine that the Bot proposes. */
export function SuggestCard({ card, place }: CardProps<"suggest">) {
  const [frame, leads] = useBeginning();
  const agree = (answer: string) => leads() || place.send(answer);
  return (
    <Frame label={`建议设个例行：${card.name}`} ref={frame}>
      <Head mark="clock" title={`建议设个例行：${card.name}`} note={card.when} />
      {card.note && <Note>{card.note}</Note>}
      <Actions>
        <Choose card={card} place={{ ...place, send: agree }} choice="设" chosen="已经说了" tone="main">
          设成例行
        </Choose>
        <Choose card={card} place={place} choice="不" chosen="先不设">
          先不要
        </Choose>
      </Actions>
    </Frame>
  );
}
