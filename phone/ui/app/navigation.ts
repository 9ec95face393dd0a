import { type SetStateAction, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { type Route, setRouter } from "../../../src/renderer/app/route.ts";
import { watchFirstRun } from "../../../src/renderer/ui/entry/first-run.ts";
import { dropQuestions, leave } from "../../../src/renderer/ui/kit/layers.ts";
import { useOps } from "../../store/store.ts";
import type { Panel, Sought } from "./panel.ts";

interface Setting {
  /** The page has no gateway. */
  unpaired: boolean;
  /** The chat that is open, seen or not. */
  chat?: string;
  /** The list and the chat take turns. */
  narrow: boolean;
}

/** What the person sees, be it the list, the open chat or a panel over them, and all ways between these. */
export function useNavigation({ unpaired, chat, narrow }: Setting) {
  const store = useOps();
  const [panel, setPanel] = useState<Panel>();
  const [inList, setInList] = useState(true);
  const [sought, seek] = useState<Sought & { chat?: string }>();

  // What was open belonged to the gateway that was left.
  if (unpaired && panel) setPanel(undefined);

  const covered = narrow && inList;
  useEffect(() => store.cover(covered), [store, covered]);

  const showChat = useCallback(
    (id?: string, sought?: Sought) => {
      if (id !== undefined) store.select(id);
      seek(sought && { ...sought, chat: id });
      setInList(false);
    },
    [store],
  );
  // Another chat takes the place of one that was deleted elsewhere: nobody has chosen to write there.
  const last = useRef(chat);
  useLayoutEffect(() => {
    const before = last.current;
    last.current = chat;
    const gone = before !== undefined && !store.snapshot().bots.some(({ id }) => id === before);
    if (gone && !panel) setInList(true);
  }, [store, chat, panel]);

  const close = useCallback(() => setPanel(undefined), []);
  /** For a key or a link, which may take away what the person writes. */
  const turn = useCallback((next: SetStateAction<Panel | undefined>) => leave(() => setPanel(next)), []);
  /** Goes on in the open chat. */
  const talk = () => {
    close();
    setInList(false);
  };

  const shown = useRef(panel);
  useLayoutEffect(() => {
    shown.current = panel;
  });
  useEffect(() => {
    setRouter((to: Route) => {
      if (to.kind === "bot" && !store.snapshot().bots.some(({ id }) => id === to.id)) return;
      dropQuestions();
      if (to.kind === "settings") turn(to);
      else if (to.kind === "apps") turn({ kind: "apps", start: to.focus });
      else if (to.kind === "bot")
        leave(() => {
          setPanel(undefined);
          showChat(to.id);
        });
      else {
        const { selection } = store.snapshot();
        if (selection !== undefined) store.fault(selection, "模板要在电脑上的 Halvex Bot 里装");
      }
    });
    return watchFirstRun(
      store,
      () => shown.current !== undefined,
      () => setPanel({ kind: "guide" }),
      () => setPanel((now) => (now?.kind === "guide" ? undefined : now)),
    );
  }, [store, showChat, turn]);

  return { panel, setPanel, turn, close, inList, setInList, covered, showChat, sought, talk };
}
