/*
 * Keeps one unit for the whole window in a module variable, read from storage at load and shared
 * with components through useSyncExternalStore.
 */
import { useSyncExternalStore } from "react";
import { createSignal, thisPage, write } from "../../../app/surroundings/surroundings.ts";

export type Unit = "c" | "f";

const key = "halvex.weather.unit";
const { storage } = thisPage;
const { tell, subscribe } = createSignal();

let current: Unit = storage.getItem(key) === "f" ? "f" : "c";

/** Holds for every forecast of the window. */
export function setUnit(unit: Unit): void {
  // Must change before tell, since subscribers then read it again.
  current = unit;
  write(storage, key, unit);
  tell();
}

export const useUnit = (): Unit => useSyncExternalStore(subscribe, () => current);
