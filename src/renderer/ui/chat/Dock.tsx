/*
 * Puts together the foot of a chat from the state of its view. A selection takes precedence over
 * the notice of a removal, so the two never show at once, and the composer stays mounted during a
 * selection and is merely told to hide. The callbacks write back into the view, where Problem in
 * the chat picks up what went wrong.
 */
import { useCallback, useEffect, useMemo } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { fallbackStarters } from "../../app/model/profile.ts";
import { useStore } from "../../app/store/store.ts";
import { Composer } from "../composer/Composer.tsx";
import { macAbilities } from "../kit/mac.ts";
import { MeetingBar } from "../meetings/MeetingBar.tsx";
import { useStartMeeting } from "../meetings/useStartMeeting.tsx";
import { Removed } from "../message/Removed.tsx";
import { SelectionBar } from "./choosing/SelectionBar.tsx";
import { useCommands } from "./commands.ts";
import styles from "./Dock.module.css";
import { useView, useViewState } from "./view.ts";

/** The foot of the chat: ways to begin, and where the next message is written. */
export function Dock({ bot, busy }: { bot: Bot; busy: boolean }) {
  const view = useView();
  const selection = useViewState("selection");
  const removed = useViewState("removed");
  const commands = useCommands();
  // This and tell keep their identity as long as the view does, so what receives them can depend
  // on them.
  const endRemoval = useCallback(() => view.set({ removed: undefined }), [view]);
  const tell = useCallback((problem: string) => view.set({ problem }), [view]);
  const { begin, dialog } = useStartMeeting(view.chat, tell);
  // Done in an effect because the view is shared and rendering must not change it. It runs again
  // with each new begin, so that record does not keep an outdated one.
  useEffect(() => {
    view.record = macAbilities ? begin : undefined;
  }, [view, begin]);
  return (
    <div className={styles.dock}>
      <Starters busy={busy} />
      {macAbilities && <MeetingBar bot={bot.id} onOpen={view.openChat} />}
      {selection ? (
        <SelectionBar selection={selection} />
      ) : (
        removed && <Removed removed={removed} onDone={endRemoval} />
      )}
      <Composer bot={bot} busy={busy} commands={commands} hidden={selection !== undefined} />
      {dialog}
    </div>
  );
}

/** What a chat can begin with, until the person has said something that is still to be seen. */
function Starters({ busy }: { busy: boolean }) {
  const view = useView();
  const { chat } = view;
  const [{ loaded, lines, hidden, profile }] = useStore((state, store) => ({
    // The last pages may tell of a long task alone.
    loaded: state.loaded[chat] === true && !store.hasEarlier(chat),
    lines: state.lines[chat],
    hidden: state.hiddenLines[chat],
    profile: state.profiles[chat],
  }));
  // Hidden lines do not count: if the only two messages of the person are both in hidden, the
  // starters come back.
  const begun = useMemo(
    () => lines?.some(({ role, id }) => role === "user" && !hidden?.includes(id)),
    [lines, hidden],
  );
  // Waiting for loaded keeps the starters from flashing up before an earlier message arrives. An
  // empty list of starters has length 0 and so gives way to the fallback.
  if (!loaded || begun || busy) return null;
  return (
    <div className={styles.starters}>
      {(profile?.starters.length ? profile.starters : fallbackStarters).map((text) => (
        <button key={text} type="button" onClick={() => view.send(text)}>
          {text}
        </button>
      ))}
    </div>
  );
}
