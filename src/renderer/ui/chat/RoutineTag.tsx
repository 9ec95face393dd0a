import { useRoutineName } from "../../app/routines.ts";
import { Glyph } from "../kit/Icon.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./RoutineTag.module.css";

interface RoutineTagProps {
  bot: string;
  routine: string;
  onOpen(): void;
}

/** Names the routine that a message comes from. */
export function RoutineTag({ bot, routine, onOpen }: RoutineTagProps) {
  const name = useRoutineName(usePage().host, bot, routine);
  return (
    <button type="button" className={styles.tag} title="看这个例行任务" onClick={onOpen}>
      <Glyph name="clock" size={12} />
      <span>{name === null ? "来自一个已删掉的例行任务" : name ? `来自例行 · ${name}` : "来自例行任务"}</span>
    </button>
  );
}
