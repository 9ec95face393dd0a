/*
 * Keeps the latest place status for a component, undefined until one is heard, and listens anew
 * when the host changes; the setter goes out too, so a caller can put in a status it got itself.
 */
import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { PlaceStatus } from "../../../shared/records.ts";
import { hear } from "../../app/surroundings/hear.ts";

/** Where the Bots run, as the shell tells it. */
export function useHost(host: Host): [PlaceStatus | undefined, (status: PlaceStatus) => void] {
  const [status, setStatus] = useState<PlaceStatus>();
  useEffect(() => hear(host.place, host.onPlace, setStatus), [host]);
  return [status, setStatus];
}
