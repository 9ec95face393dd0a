import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { UpdateState } from "../../../shared/records.ts";
import { hear } from "./hear.ts";

/** The application's own update, once the shell has told. */
export function useUpdate(host: Host): UpdateState | undefined {
  const [state, setState] = useState<UpdateState>();
  useEffect(() => hear(host.update, host.onUpdate, setState), [host]);
  return state;
}
