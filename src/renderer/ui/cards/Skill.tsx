import { useState } from "react";
import { visible } from "../../../shared/visible.ts";
import { changedMeanwhile, draftedText } from "../../app/pending-changes.ts";
import { useActing } from "../kit/acting.ts";
import { usePage } from "../kit/page.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Exact } from "./parts/Exact.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";
import { unfold } from "./unread.ts";

const nothingDrafted = "现在没有等你确认的草稿。等它写好再收下；已经处理过的，不用再点。";

/** What the Bot has learned, and keeps only if the person agrees to what it says. */
export function SkillCard({ card, place }: CardProps<"skill">) {
  const { host } = usePage();
  const { problem, note, act, tell } = useActing();
  const [text, setText] = useState<string>();
  const settled = useSettled(text);
  const [frame, leads] = useBeginning(text);
  const name = `skill ${place.chat} ${card.name}`;
  const keep = (answer: string) => {
    if (!settled || (text && leads()) || unfold([{ id: name }])) return;
    void act(
      "read",
      () => draftedText(host, place.bot, card.name),
      (drafted) => {
        if (!drafted) return tell(nothingDrafted);
        if (drafted === text) return place.send(answer);
        setText(drafted);
        if (text) tell(changedMeanwhile);
      },
    );
  };
  return (
    <Frame label={`学会了「${card.name}」`} ref={frame}>
      <Head mark="teach" title={`学会了「${card.name}」`} note="草稿，等你确认" />
      {card.note && <Note>{card.note}</Note>}
      {text && (
        <>
          <Note>收下后它会照着这些做。</Note>
          <Exact key={text} card={name} text={visible(text)} />
        </>
      )}
      {(problem || note) && <Note tone="error">{problem || note}</Note>}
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
