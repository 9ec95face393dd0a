import { useSyncExternalStore } from "react";

const query = matchMedia("(max-width: 720px)");

const subscribe = (listener: () => void) => {
  query.addEventListener("change", listener);
  return () => query.removeEventListener("change", listener);
};

/** Whether the window shows either its list or a chat. */
export const isNarrow = (): boolean => query.matches;

export const useNarrow = (): boolean => useSyncExternalStore(subscribe, isNarrow);
