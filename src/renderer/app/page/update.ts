import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { UpdateState } from "../../../shared/records.ts";

/** The application's own update, once the shell has told. */
export function useUpdate(host: Host): UpdateState | undefined {
  const [state, setState] = useState<UpdateState>();
  useEffect(() => {
    let silent = true;
    const leave = host.onUpdate((next) => {
      silent = false;
      setState(next);
    });
    host.update().then(
      (first) => silent && setState(first),
      () => {},
    );
    return () => {
      silent = false;
      leave();
    };
  }, [host]);
  return state;
}
