/*
 * Draws the window of a single chat, bound to the Bot whose `id` it is given. The store has one
 * selection, so an effect makes this Bot the selected one, and the chat, its thread and the
 * `Asked` part wait until that has happened. If the Bot is not known, a notice takes the place of
 * the chat, once the list has arrived or the link is unpaired.
 */
import { useEffect, useLayoutEffect } from "react";
import type { OnPanel } from "../../app/panel.ts";
import { lead } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { takeHanded } from "../../app/surroundings/handing.ts";
import { Chat } from "../chat/Chat.tsx";
import { choose } from "../entry/choose.ts";
import { Empty } from "../kit/Empty.tsx";
import { closeSheets, leave, useLies } from "../kit/layers.ts";
import { isSmall, useSmall } from "../kit/narrow.ts";
import styles from "./App.module.css";
import { Asked } from "./Asked.tsx";
import { openThread, ThreadPane } from "./OpenThread.tsx";
import { useTheme } from "./theme.ts";
import { Watching } from "./Watching.tsx";

/** Only the main window has settings; other panels are not for a chat on its own. */
const onPanel: OnPanel = (panel) => {
  // A request for settings is sent on as a route, with the focus in its query; requests for other
  // panels are dropped here.
  if (panel?.kind === "settings") lead(`halvexbot://settings?id=${panel.focus ?? ""}`);
};

/** The root of a chat's own window. */
export function Solo({ id }: { id: string }) {
  const [{ name, selected, listed, out, farewell }, store] = useStore((now) => ({
    name: now.bots.find((bot) => bot.id === id)?.name,
    selected: now.selection === id,
    listed: now.listed,
    out: now.link.phase === "unpaired",
    farewell: now.faults[id],
  }));
  const [thread] = useStore(openThread);
  // Known means found in the list, whatever its name.
  const held = name !== undefined;
  const small = useSmall();
  const sheet = useLies("sheet");
  useTheme();
  // Being a layout effect, it selects before the browser paints. It runs again when `selected`
  // turns false, so a selection that moves elsewhere is brought back to this Bot while it is
  // known.
  useLayoutEffect(() => {
    if (held && !selected) store.select(id);
  }, [store, id, held, selected]);
  // What `takeHanded` returns becomes the effect's cleanup, which runs when the Bot or the store
  // changes and on unmount.
  useEffect(() => takeHanded(id, (files) => store.seed(id, files)), [id, store]);
  useEffect(() => {
    document.title = name ?? "Halvex Bot";
  }, [name]);
  return (
    <div className={styles.solo} data-panes>
      {held && selected && <Chat solo onPanel={onPanel} />}
      {selected && thread !== undefined && <ThreadPane threadKey={thread} />}
      {!held && (listed || out) && (
        <main className={styles.gone} data-drag>
          {out ? (
            <Empty title="现在没有登录" note="在主窗口里登录后，对话会回到这里。" />
          ) : (
            <Empty title="这个对话已经不在了" note={farewell && <span role="alert">{farewell}</span>} />
          )}
        </main>
      )}
      <Watching />
      {selected && (
        <Asked
          inChat={!(thread !== undefined && small) && !sheet}
          inList={false}
          only={id}
          onChat={() =>
            leave(() => {
              // What covers the chat goes before the chat is chosen. The thread is closed just in
              // a small window, as `inChat` above counts it as a cover there; the size is read at
              // this moment, not at the last render.
              closeSheets();
              store.unwatch();
              if (isSmall()) store.openThread();
              choose(store, id);
            })
          }
        />
      )}
    </div>
  );
}
