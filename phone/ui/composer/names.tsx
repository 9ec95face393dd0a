import { type RefObject, useEffect, useId, useMemo, useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { MentionTarget } from "../../../src/renderer/app/model/draft.ts";
import type { EditorHandle } from "../../../src/renderer/ui/editor/Editor.tsx";
import { labelOf, matching, mentionOption, targetsOf } from "../../../src/renderer/ui/editor/mentions.tsx";
import type { OptionsProps } from "../../../src/renderer/ui/editor/Options.tsx";
import { composing } from "../../../src/renderer/ui/kit/keyboard.ts";
import { useReady } from "../../../src/renderer/ui/kit/page.ts";
import { useApps } from "../../../src/renderer/ui/message/apps.ts";
import { useStore } from "../../store/store.ts";

/** Whom and what a message can name, offered while a name is typed. */
export function useNames(bot: Bot, editor: RefObject<EditorHandle | null>, draft: string) {
  const id = useId();
  const [query, setQuery] = useState<string>();
  /** By what it is: apps join the list once they are read. */
  const [picked, setPicked] = useState<MentionTarget>();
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
  const at = Math.max(
    0,
    found.findIndex(({ kind, id }) => kind === picked?.kind && id === picked.id),
  );
  const take = (index: number) => found[index] && editor.current?.mention(found[index]);
  const list: OptionsProps | undefined =
    found.length > 0
      ? {
          id,
          label: "提到",
          options: found.map((target) => mentionOption(target, labelOf(target, targets))),
          picked: at,
          onPick: (index) => setPicked(found[index]),
          onTake: take,
        }
      : undefined;
  return {
    targets,
    list,
    active: list && `${id}${at}`,
    onQuery(next?: string) {
      setQuery(next);
      if (next !== query) setPicked(undefined);
    },
    /** Answers whether the key was for the list. */
    press(event: KeyboardEvent): boolean {
      if (!list || composing(event)) return false;
      if (event.key === "ArrowDown") setPicked(found[(at + 1) % found.length]);
      else if (event.key === "ArrowUp") setPicked(found[(at + found.length - 1) % found.length]);
      else if (event.key === "Enter" || event.key === "Tab") take(at);
      else if (event.key === "Escape") refuse(draft);
      else return false;
      return true;
    },
  };
}
