import { number } from "../../shared/read.ts";

/** A number that a Bot gave, held within its bounds; the usual one where it gave none. */
export const bounded = (value: unknown, least: number, most: number, usual: number): number =>
  Math.min(most, Math.max(least, number(value) ?? usual));
