/*
 * Keeps the latest place status for a component: it listens for changes first and asks for the
 * present status after, so that no change in between is lost.
 */
import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { PlaceStatus } from "../../../shared/records.ts";

/** Where the Bots run, as the shell tells it. */
export function useHost(host: Host): [PlaceStatus | undefined, (status: PlaceStatus) => void] {
  const [status, setStatus] = useState<PlaceStatus>();
  useEffect(() => {
    // True while no change was heard. A first answer that comes after a change is older than it
    // and must not overwrite it.
    let silent = true;
    const end = host.onPlace((next) => {
      silent = false;
      setStatus(next);
    });
    host.place().then(
      (first) => silent && setStatus(first),
      () => {},
    );
    return () => {
      // An answer still on its way when the host changes or the component goes is dropped by this.
      silent = false;
      end();
    };
  }, [host]);
  return [status, setStatus];
}
