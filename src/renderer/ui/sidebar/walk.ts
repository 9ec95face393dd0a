import type { KeyboardEvent } from "react";
import type { Store } from "../../app/store/ops.ts";
import type { Arrangement } from "./arrange.ts";

const arrows: Record<string, readonly [x: number, y: number]> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
};

/**
 * Moves the focus among the buttons of a list: an arrow leads to the nearest one on its side, Home and End to the
 * ends, and Tab leaves the list at once, however long it is. Tells whether the key is spent.
 */
function walk(list: HTMLElement, key: string, back: boolean): boolean {
  const stops = [...list.querySelectorAll("button")].filter(({ disabled }) => !disabled);
  const here = stops.find((stop) => stop === document.activeElement);
  if (!here) return false;
  if (key === "Tab") {
    // From the outermost button the browser goes on by itself.
    stops.at(back ? 0 : -1)?.focus({ preventScroll: true });
    return false;
  }
  const next = key === "Home" ? stops[0] : key === "End" ? stops.at(-1) : nearest(stops, here, arrows[key]);
  next?.focus();
  return next !== undefined;
}

function nearest(
  stops: readonly HTMLElement[],
  here: HTMLElement,
  way?: readonly [number, number],
): HTMLElement | undefined {
  if (!way) return undefined;
  const [x, y] = way;
  const from = here.getBoundingClientRect();
  let best: HTMLElement | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const stop of stops) {
    const box = stop.getBoundingClientRect();
    const dx = box.left + box.width / 2 - from.left - from.width / 2;
    const dy = box.top + box.height / 2 - from.top - from.height / 2;
    const ahead = x ? dx * x : dy * y;
    const aside = Math.abs(x ? dy : dx);
    // What stands beside is not above or below.
    const clear = x ? aside < from.height / 2 : ahead > Math.min(from.height, box.height) / 2;
    if (stop === here || ahead <= 0 || !clear || ahead + aside / 10 >= least) continue;
    least = ahead + aside / 10;
    best = stop;
  }
  return best;
}

/** Moves an entry by one place within its list. */
function shift(store: Store, { pins, sections }: Arrangement, id: string, by: number): void {
  const home = sections.find(({ members }) => members.some((bot) => bot.id === id));
  const places = home ? home.members.map((bot) => bot.id) : pins;
  const to = places.indexOf(id) + by;
  if (to >= 0 && to < places.length) store.place(id, home?.id ?? "pins", places[by > 0 ? to + 1 : to]);
}

/** The keys of the list: arrows walk in it, and with Alt they take the entry along. */
export const listKeys =
  (store: Store, arrangement: Arrangement) =>
  (event: KeyboardEvent<HTMLElement>): void => {
    const { key, target, currentTarget, altKey, ctrlKey, metaKey, shiftKey } = event;
    if (ctrlKey || metaKey) return;
    const by = altKey ? { ArrowUp: -1, ArrowDown: 1 }[key] : undefined;
    const id = (target as HTMLElement).closest<HTMLElement>("[data-entry]")?.dataset.entry;
    if (by && id !== undefined) shift(store, arrangement, id, by);
    else if (altKey || !walk(currentTarget, key, shiftKey)) return;
    event.preventDefault();
  };
