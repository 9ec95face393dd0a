import { useEffect } from "react";
import { useStore } from "../../app/store/store.ts";
import { Chat } from "../chat/Chat.tsx";
import styles from "./App.module.css";
import { useTheme } from "./theme.ts";

const noPanels = () => {};

/** The root of a chat's own window. */
export function Solo({ id }: { id: string }) {
  const [{ name, selected }, store] = useStore(({ bots, selection }) => ({
    name: bots.find((bot) => bot.id === id)?.name,
    selected: selection === id,
  }));
  useTheme();
  useEffect(() => {
    if (name !== undefined && !selected) store.select(id);
  }, [store, id, name, selected]);
  useEffect(() => {
    document.title = name ?? "Halvex Bot";
  }, [name]);
  return (
    <div className={styles.solo}>
      <Chat solo onPanel={noPanels} />
    </div>
  );
}
