import { createContext, use } from "react";
import { stamp } from "../../app/model/text.ts";
import styles from "./Line.module.css";

/** The start of the present day: "今天" does not outlive it. */
export const Today = createContext(0);

/** The time that stands between lines. */
export function Stamp({ at }: { at: number }) {
  use(Today);
  return <time className={styles.stamp}>{stamp(at)}</time>;
}
