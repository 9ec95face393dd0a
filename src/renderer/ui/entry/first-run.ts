import { isOwner } from "../../../shared/link.ts";
import type { StoreState } from "../../app/store/state.ts";
import type { KeyStorage } from "../../app/surroundings/surroundings.ts";

const key = "halvex.onboarded";

/** Whether the first-run guide is done, or was never needed. */
export const onboarded = (storage: Pick<KeyStorage, "getItem">): boolean => storage.getItem(key) === "1";
export const markOnboarded = (storage: Pick<KeyStorage, "setItem">): void => storage.setItem(key, "1");

/** What every page knows of its chats. */
type Chats = Pick<StoreState, "defaultId" | "bots" | "loaded" | "lines" | "link">;

interface Talking {
  storage: Pick<KeyStorage, "getItem" | "setItem">;
  snapshot(): Chats;
  subscribe(listener: () => void): () => void;
  load(chat: string): Promise<unknown>;
  hasEarlier(chat: string): boolean;
  isWoken(chat: string): boolean;
}

export const primaryOf = ({ defaultId, bots }: Pick<Chats, "defaultId" | "bots">): string | undefined =>
  defaultId ?? bots[0]?.id;

/** Whether nobody has talked to the primary Bot yet; nothing while that isn't known, and to a guest, who begins nothing. */
export function freshOf(state: Chats, { hasEarlier }: Pick<Talking, "hasEarlier">): boolean | undefined {
  const primary = primaryOf(state);
  if (primary === undefined || !state.loaded[primary] || !isOwner(state.link)) return undefined;
  // The last pages may tell of a long task alone.
  return !hasEarlier(primary) && !state.lines[primary]?.some(({ role }) => role === "user");
}

/**
 * Finds out once whether the person needs the first-run guide, and opens it then unless something else is open. It goes
 * as soon as they talk with the Bot on another device.
 */
export function watchFirstRun(
  store: Talking,
  busy: () => boolean,
  open: () => void,
  close: () => void,
): () => void {
  if (onboarded(store.storage)) return () => {};
  let guided = false;
  let asked: string | undefined;
  let last: boolean | undefined;
  const look = () => {
    const state = store.snapshot();
    const primary = state.link.phase === "ready" ? primaryOf(state) : undefined;
    if (primary !== asked) {
      asked = primary;
      if (primary !== undefined && !state.loaded[primary]) void store.load(primary);
    }
    const fresh = freshOf(state, store);
    if (fresh === last) return;
    last = fresh;
    if (fresh === undefined || (!guided && busy())) return;
    // Whoever has gone through it on another device may not have answered the Bot yet.
    if (fresh && !store.isWoken(primaryOf(state)!)) {
      guided = true;
      return open();
    }
    end();
    // They may have gone through it here, too.
    if (guided && !onboarded(store.storage)) close();
    markOnboarded(store.storage);
  };
  const end = store.subscribe(look);
  look();
  return end;
}
