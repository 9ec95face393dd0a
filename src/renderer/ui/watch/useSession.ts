import { useEffect, useState, useSyncExternalStore } from "react";
import { createWatchSession, type WatchSession, type WatchState, type WatchTools } from "./session.ts";

/** One session for as long as the screen stands. The browser is given back however the screen goes. */
export function useSession({ host, clock, uuid }: WatchTools): WatchSession {
  const [session] = useState(() => createWatchSession({ host, clock, uuid }));
  useEffect(
    () => () => {
      void session.close().finally(session.end);
    },
    [session],
  );
  return session;
}

/** One member of the session's state; pictures come often, and are told only to whoever shows them. */
export const useWatched = <K extends keyof WatchState>(session: WatchSession, name: K): WatchState[K] =>
  useSyncExternalStore(session.subscribe, () => session.snapshot()[name]);

/** Whether there is a picture, whichever it is. */
export const useShown = (session: WatchSession): boolean =>
  useSyncExternalStore(session.subscribe, () => session.snapshot().frame !== undefined);
