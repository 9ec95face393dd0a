import { useSyncExternalStore } from "react";
import { flag } from "../../../shared/read.ts";
import { hasOwn, mergeText, ownSkills } from "../../app/own-skills.ts";
import { draftUndoes } from "../../app/pending-changes.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Button } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import type { CardProps } from "./card-place.ts";
import { Choose } from "./parts/Choose.tsx";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";

/** What the Bot has learned, and keeps only if the person agrees. */
export function SkillCard({ card, place }: CardProps<"skill">) {
  const { live, answer, bot, send } = place;
  const late = useLate(bot, card.name, answer === undefined);
  const [merged, setMerged] = useWords("merged", false, flag);
  const merge = async () => {
    setMerged(true);
    if ((await send(mergeText(card.name))) === false) setMerged(false);
  };
  return (
    <Frame label={`学会了「${card.name}」`}>
      <Head mark="teach" title={`学会了「${card.name}」`} note="草稿，等你确认" />
      {card.note && <Note>{card.note}</Note>}
      {late && <Note tone="quiet">你自己改过这个技能，收下会丢掉你改的地方。</Note>}
      <Actions>
        <Choose card={card} place={place} choice="收下" chosen="已收下" tone={late ? "quiet" : "main"}>
          收下
        </Choose>
        {late && (
          <Button tone="main" disabled={!live || merged} onClick={merge}>
            {merged ? "已让它合并" : "让它合并"}
          </Button>
        )}
        <Choose card={card} place={place} choice="不要" chosen="不要了">
          不要
        </Choose>
      </Actions>
    </Frame>
  );
}

/** Whether the latest draft of the skill would undo what the person has changed there. */
function useLate(bot: string, skill: string, open: boolean): boolean {
  const { host } = usePage();
  const own = useSyncExternalStore(ownSkills.subscribe, () => hasOwn(bot, skill));
  const { data = false } = useRemote(
    open ? `undoes:${bot} ${skill}` : undefined,
    () => draftUndoes(host, bot, skill),
    { anew: own, onReturn: true },
  );
  return open && own && data;
}
