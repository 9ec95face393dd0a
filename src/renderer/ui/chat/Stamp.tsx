import { stamp } from "../../app/model/text.ts";
import { useToday } from "../kit/today.ts";
import styles from "./Line.module.css";

/** The time that stands between lines. */
export function Stamp({ at }: { at: number }) {
  useToday();
  return <time className={styles.stamp}>{stamp(at)}</time>;
}
