import { useEffect } from "react";
import { useStore } from "../../app/store/store.ts";
import { Glyph } from "../kit/Icon.tsx";
import styles from "./RoutineTag.module.css";

export interface RoutineTagProps {
  bot: string;
  routine: string;
  onOpen(): void;
}

/** Names the routine that a message comes from. */
export function RoutineTag({ bot, routine, onOpen }: RoutineTagProps) {
  const [routines, store] = useStore((state) => state.routines[bot]);
  const listed = routines !== undefined;
  useEffect(() => {
    if (!listed) store.loadRoutines(bot);
  }, [store, bot, listed]);
  const name = routines?.find(({ id }) => id === routine)?.name;
  const gone = listed && name === undefined;
  return (
    <button type="button" className={styles.tag} title="看这个例行任务" onClick={onOpen}>
      <Glyph name="clock" size={12} />
      <span>{gone ? "来自一个已删掉的例行任务" : name ? `来自例行 · ${name}` : "来自例行任务"}</span>
    </button>
  );
}
