import { type Dispatch, type SetStateAction, useCallback, useEffect, useRef, useState } from "react";
import { number, record } from "../../../shared/read.ts";
import { hash } from "../../app/model/looks.ts";
import { equal } from "../../app/model/same.ts";
import { ofGateway } from "../../app/surroundings/gateway.ts";
import { kept } from "../../app/surroundings/kept.ts";
import { entriesUnder, readJson, removeUnder, write } from "../../app/surroundings/surroundings.ts";

const states = new WeakMap<object, unknown>();

export type Kept<T> = [T, Dispatch<SetStateAction<T>>];

/** A card's state that is still there when the person comes back to the chat: what they typed, above all. */
export function useKept<T>(card: object, first: T): Kept<T> {
  const [state, setState] = useState(() => (states.has(card) ? (states.get(card) as T) : first));
  useEffect(() => {
    states.set(card, state);
  }, [card, state]);
  return [state, setState];
}

const prefix = "halvex.card.";
/** So many cards wait for the rest of their answers; the oldest go first. */
const most = 30;

ofGateway(() => removeUnder(kept, prefix));

function keep(key: string, typed: unknown): void {
  if (kept.getItem(key) === null) {
    const ages = entriesUnder(kept, prefix).map(([other, raw]) => ({
      other,
      at: number(record(raw).at) ?? 0,
    }));
    const old = ages.sort((one, other) => other.at - one.at).slice(most - 1);
    for (const { other } of old) kept.removeItem(prefix + other);
  }
  write(kept, key, JSON.stringify({ at: Date.now(), typed }));
}

/**
 * The same for words that are no secret: they outlive the page, which a phone may end at any moment. `read` trusts
 * nothing of what was stored. The last function forgets them, once they are sent.
 */
export function useTyped<T>(card: object, first: T, read: (raw: unknown) => T): [...Kept<T>, () => void] {
  const [{ key, before }] = useState(() => {
    const said = JSON.stringify(card);
    const key = `${prefix}${hash(said)}-${said.length}`;
    const { typed } = record(readJson(kept, key));
    return { key, before: typed === undefined ? first : read(typed) };
  });
  const [state, setState] = useKept(card, before);
  const known = useRef(state);
  const nothing = useRef(first);
  useEffect(() => {
    if (state === known.current) return;
    known.current = state;
    if (equal(state, nothing.current)) kept.removeItem(key);
    else keep(key, state);
  }, [key, state]);
  const forget = useCallback(() => kept.removeItem(key), [key]);
  return [state, setState, forget];
}
