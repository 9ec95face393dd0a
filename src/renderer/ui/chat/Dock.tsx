import { useMemo } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { fallbackStarters } from "../../app/model/profile.ts";
import { useStore } from "../../app/store/store.ts";
import { Composer, type SlashCommand } from "../composer/Composer.tsx";
import { Button } from "../kit/Button.tsx";
import { MeetingBar } from "../meetings/MeetingBar.tsx";
import styles from "./Dock.module.css";
import { onMac } from "./mac.ts";
import { useView, useViewState } from "./view.ts";

/** The foot of the chat: ways to begin, and where the next message is written. */
export function Dock({ bot, busy }: { bot: Bot; busy: boolean }) {
  const view = useView();
  const selection = useViewState("selection");
  const commands = useMemo<SlashCommand[]>(
    () => [{ name: "select", label: "选择消息", icon: "check", run: () => view.set({ selection: [] }) }],
    [view],
  );
  return (
    <div className={styles.dock}>
      <Starters busy={busy} />
      {onMac && <MeetingBar bot={bot.id} onProblem={(problem) => view.set({ problem })} />}
      {selection && (
        <div className={styles.selection}>
          <span>{selection.length > 0 ? `已选 ${selection.length} 条` : "点消息选择"}</span>
          <Button size={28} onClick={() => view.set({ selection: undefined })}>
            取消
          </Button>
        </div>
      )}
      <Composer
        bot={bot}
        busy={busy}
        commands={bot.room ? undefined : commands}
        hidden={selection !== undefined}
      />
    </div>
  );
}

/** What a chat can begin with, until the person has said something that is still to be seen. */
function Starters({ busy }: { busy: boolean }) {
  const view = useView();
  const { chat } = view;
  const [{ loaded, lines, hidden, profile }] = useStore((state) => ({
    loaded: state.loaded[chat] === true,
    lines: state.lines[chat],
    hidden: state.hiddenLines[chat],
    profile: state.profiles[chat],
  }));
  const begun = useMemo(
    () => lines?.some(({ role, id }) => role === "user" && !hidden?.includes(id)),
    [lines, hidden],
  );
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
