import { useSyncExternalStore } from "react";

function media(condition: string) {
  const query = matchMedia(condition);
  const subscribe = (listener: () => void) => {
    query.addEventListener("change", listener);
    return () => query.removeEventListener("change", listener);
  };
  const matches = () => query.matches;
  return { matches, use: () => useSyncExternalStore(subscribe, matches) };
}

const narrow = media("(width <= 720px)");
const small = media("(width <= 1100px)");

/** Whether the window shows either its list or a chat. */
export const isNarrow = narrow.matches;
export const useNarrow = narrow.use;

/** Whether a thread lies over its chat, not beside it. */
export const isSmall = small.matches;
export const useSmall = small.use;
