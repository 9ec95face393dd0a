import { type RefObject, useEffect, useMemo, useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { MentionTarget } from "../../../src/renderer/app/model/draft.ts";
import type { EditorHandle } from "../../../src/renderer/ui/editor/Editor.tsx";
import { labelOf, matching, mentionOption, targetsOf } from "../../../src/renderer/ui/editor/mentions.tsx";
import { useOffers } from "../../../src/renderer/ui/editor/offers.ts";
import { useReady } from "../../../src/renderer/ui/kit/page.ts";
import { useApps } from "../../../src/renderer/ui/message/apps.ts";
import { useStore } from "../../store/store.ts";

/** Whom and what a message can name, offered while a name is typed. */
export function useNames(bot: Bot, editor: RefObject<EditorHandle | null>, draft: string) {
  const [query, setQuery] = useState<string>();
  /** The draft at which the person wanted no offers. */
  const [refused, refuse] = useState<string>();
  const [bots, store] = useStore(({ bots }) => bots);
  const over = refused !== undefined && draft !== refused;
  useEffect(() => {
    if (over) refuse(undefined);
  }, [over]);
  const { host } = store;
  const apps = useApps(host, useReady() && query !== undefined);
  const targets = useMemo(() => targetsOf(bot, bots, apps), [bot, bots, apps]);
  const found: readonly MentionTarget[] =
    query === undefined || (refused !== undefined && !over) ? [] : matching(targets, query);
  const offers = useOffers({
    label: "提到",
    options: found.map((target) => mentionOption(target, labelOf(target, targets))),
    among: `${bot.id} ${query}`,
    onTake: (index) => found[index] && editor.current?.mention(found[index]),
    onRefuse: () => refuse(draft),
  });
  return { ...offers, targets, onQuery: setQuery };
}
