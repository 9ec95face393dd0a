import type { ReactNode } from "react";
import { cut } from "../../../shared/read.ts";
import styles from "./LongText.module.css";

/** A running text longer than this is laid out only where it comes near the view. */
const long = 20_000;
/** In parts of about so many letters. */
const size = 2000;

export const isLong = (text: string): boolean => text.length > long;

/** All of a text, in parts that end with a line or a sentence where they can. */
export function runsOf(text: string): string[] {
  const runs: string[] = [];
  for (let from = 0; from < text.length; from += runs.at(-1)!.length) {
    const least = cut(text.slice(from, from + size + 1), size);
    const next = from + least.length;
    const end = /\n|[。！？]|[.!?] /.exec(text.slice(next, next + size));
    runs.push(end ? text.slice(from, next + end.index + end[0].length) : least);
  }
  return runs;
}

export const Run = ({ children }: { children: ReactNode }) => <span className={styles.run}>{children}</span>;

/** Plain text of any length. */
export const drawPlain = (text: string): ReactNode =>
  isLong(text) ? runsOf(text).map((run, index) => <Run key={index}>{run}</Run>) : text;
