import {
  createContext,
  type SetStateAction,
  use,
  useCallback,
  useEffect,
  useRef,
  useSyncExternalStore,
} from "react";
import { equal } from "../../app/model/same.ts";
import { ofGateway } from "../../app/surroundings/gateway.ts";
import { kept } from "../../app/surroundings/kept.ts";
import { thisPage } from "../../app/surroundings/surroundings.ts";
import { createTyped } from "../../app/surroundings/typed.ts";
import { thisWindow } from "../../app/surroundings/window.ts";
import { whenWritten } from "./pauses.ts";

/** Whose the words are that are typed within: those of a message, a thread, a file that only one gateway has. */
export const WordsOf = createContext("");

/** Around what the person can agree to lose: holds how to forget each of the words that are typed within. */
export const Losing = createContext<Set<() => void> | undefined>(undefined);

let table: ReturnType<typeof createTyped> | undefined;

/** What was kept is there once the first field is. */
function typed() {
  if (table) return table;
  const made = createTyped({ ...thisPage, storage: kept });
  thisWindow.onLeave(made.keep);
  // Another window of this device may show the same place.
  thisWindow.onStored((key) => whenWritten(() => made.adopt(key)));
  ofGateway(made.leave);
  table = made;
  return made;
}

export type Words<T> = [words: T, write: (next: SetStateAction<T>) => void, forget: (sent?: T) => void];

/**
 * What the person types into a part of the page, or has done there: it stays when that part goes, and every part with
 * this name shows it. With `read`, which trusts nothing, it outlives the page; without, as for a password, it goes with
 * that. `forget` ends it; told which words were sent, it leaves what was typed since.
 */
export function useWords<T>(name: string, first: T, read?: (raw: unknown) => T): Words<T> {
  const place = `${use(WordsOf)} ${name}`;
  const latest = useRef({ first, read });
  latest.current = { first, read };
  const hear = useCallback((show: () => void) => typed().hear(place, show), [place]);
  const words = useSyncExternalStore(hear, () => typed().at(place, read)) ?? first;
  const write = useCallback(
    (next: SetStateAction<T>) => {
      const { first, read } = latest.current;
      const before = typed().at(place, read) ?? first;
      const words = next instanceof Function ? next(before as T) : next;
      if (equal(words, first)) typed().forget(place);
      else typed().put(place, words, read !== undefined);
    },
    [place],
  );
  const forget = useCallback(
    (sent?: T) => {
      if (sent === undefined || equal(sent, typed().at(place, latest.current.read))) typed().forget(place);
    },
    [place],
  );
  const losing = use(Losing);
  useEffect(() => {
    if (!losing) return;
    const lose = () => forget();
    losing.add(lose);
    return () => void losing.delete(lose);
  }, [losing, forget]);
  return [words as T, write, forget];
}

/**
 * For words that are sent to a place that is still being made: what is typed behind them meanwhile goes on there. A place
 * is named as within `WordsOf`: whose it is, a space, and its own name.
 */
export const goOnAt = (to: string, from: string, sent: string): void => typed().goOnAt(to, from, sent);

/** Done once nothing that ends the page takes away what stands there now. */
export async function wordsSaved(): Promise<void> {
  typed().keep();
  await kept.saved();
}

/** Puts the caret where the person stopped. */
export function goOn(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
}
