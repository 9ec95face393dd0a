import { cut } from "../../shared/read.ts";

/** A name that is short enough for file systems, which count bytes; its ending stays, for by that programs know the file. */
export function fitting(name: string, bytes: number, letters = bytes): string {
  const ending = /.(\.[a-z\d]{1,12})$/i.exec(name)?.[1] ?? "";
  let stem = cut(name.slice(0, name.length - ending.length), letters - ending.length);
  while (Buffer.byteLength(stem + ending) > bytes) stem = cut(stem, stem.length - 1);
  return stem + ending;
}
