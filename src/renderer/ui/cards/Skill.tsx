import { visible } from "../../../shared/visible.ts";
import { changedMeanwhile, draftedText } from "../../app/pending-changes.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { usePage } from "../kit/page.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Exact } from "./parts/Exact.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";
import { unfold } from "./unread.ts";

/** What the Bot has learned, and keeps only if the person agrees to what it says. */
export function SkillCard({ card, place }: CardProps<"skill">) {
  const { host } = usePage();
  const { problem, act } = useActing();
  const { chat, bot, live, answer, send } = place;
  const id = `skill ${chat} ${bot} ${card.name}`;
  const read = (any?: boolean) => draftedText(host, bot, card.name, any);
  const { data: text = "", update } = useRemote(answer === undefined ? id : undefined, read, {
    persist: false,
    anew: live,
  });
  const settled = useSettled(text);
  const [frame, leads] = useBeginning(text);
  const keep = (answer: string) => {
    if (!settled) return;
    const folded = unfold([{ id }]);
    if (leads() || folded) return;
    void act("keep", async () => {
      const now = await read(true);
      if (now === text) return send(answer);
      update(now);
      if (text) throw new Error(changedMeanwhile);
    });
  };
  return (
    <Frame label={`学会了「${card.name}」`} ref={frame}>
      <Head mark="teach" title={`学会了「${card.name}」`} note="草稿，等你确认" />
      {card.note && <Note>{card.note}</Note>}
      {text && (
        <>
          <Note>收下后它会照着这些做。</Note>
          <Exact key={text} card={id} text={visible(text)} />
        </>
      )}
      {problem && <Note tone="error">{problem}</Note>}
      <Actions>
        <Choose card={card} place={{ ...place, send: keep }} choice="收下" chosen="已收下" tone="main">
          收下
        </Choose>
        <Choose card={card} place={place} choice="不要" chosen="不要了">
          不要
        </Choose>
      </Actions>
    </Frame>
  );
}
