import { type RefObject, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { Bot } from "../../app/model/bots.ts";
import { useOps } from "../../app/store/store.ts";
import { tellPage } from "../../app/surroundings/events.ts";
import { choose } from "../entry/choose.ts";
import { useActing } from "../kit/acting.ts";
import type { MenuItem, Point } from "../kit/Menu.tsx";
import { isSmall } from "../kit/narrow.ts";
import { capture, type Places } from "./flip.ts";
import type { SectionActs } from "./List.tsx";
import { botMenu, sectionMenu } from "./menus.ts";

interface OpenMenu {
  label: string;
  at: Point;
  items: readonly MenuItem[];
  above?: boolean;
  /** The entry that it belongs to. */
  of?: string;
}

/** What the person has begun with the entries. */
export interface Begun {
  menu?: OpenMenu;
  /** The group or the entry whose name is being changed. */
  naming?: string;
  renaming?: string;
  removing?: Bot;
  /** Another Bot is to be the main one. */
  swapping?: boolean;
}

/** What can be done with the entries of the list; `moving` is told where they stood before the pins change. */
export function useActs(
  list: RefObject<HTMLElement | null>,
  moving: RefObject<Places | undefined>,
  onOpen?: () => void,
) {
  const store = useOps();
  const [begun, setBegun] = useState<Begun>({});
  const begin = useCallback(
    (next: Partial<Begun>) =>
      setBegun((now) => {
        const names = Object.keys(next) as (keyof Begun)[];
        return names.some((name) => next[name] !== now[name]) ? { ...now, ...next } : now;
      }),
    [],
  );

  const acting = useActing();
  const doing = useRef(acting);
  const opened = useRef(onOpen);
  useLayoutEffect(() => {
    doing.current = acting;
    opened.current = onOpen;
  });
  const open = useCallback(
    (id: string) => {
      doing.current.tell();
      choose(store, id);
      opened.current?.();
    },
    [store],
  );

  const acts = useMemo((): SectionActs => {
    const attempt = (phrase: string, work: () => Promise<unknown>) =>
      void doing.current.beside(work, undefined, phrase);
    const nameGroup = (naming: string) => begin({ naming });
    const choices = {
      attempt,
      pin(id: string) {
        moving.current = capture(list.current, id);
        store.togglePin(id);
      },
      rename: (renaming: string) => begin({ renaming }),
      nameGroup,
      swap: () => begin({ swapping: true }),
      remove: (removing: Bot) => begin({ removing }),
    };
    return {
      open,
      bring(id, files) {
        // The draft that hears of them is that of the open chat, which nothing lies over.
        flushSync(() => {
          open(id);
          if (isSmall()) store.openThread();
        });
        tellPage("halvex:drop-files", { bot: id, files });
      },
      menu: (bot, form, at) =>
        begin({
          menu: { at, label: bot.name, items: botMenu(store, bot, form, choices), of: bot.id },
        }),
      section: (id, at) =>
        begin({ menu: { at, label: "分组", items: sectionMenu(store, id, () => nameGroup(id)) } }),
      renamed(bot, text = bot.name) {
        begin({ renaming: undefined });
        const name = text.trim();
        if (name === "" || name === bot.name) return;
        attempt("没改成", () => (bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name })));
      },
      named(group, name) {
        begin({ naming: undefined });
        if (name !== undefined) store.renameGroup(group, name);
      },
    };
  }, [store, open, begin, list, moving]);

  return { acts, begun, begin, problem: acting.problem };
}
