import { type RefObject, useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { gatewayAddresses, gatewayBack } from "../../app/surroundings/gateway.ts";
import { whenNear } from "./markdown/near.ts";
import { mimeOf } from "./names.ts";

type Inbound = Pick<Host, "inbound">;

/** What came with people's messages, by the reference under which the gateway keeps it. */
const addresses = gatewayAddresses();

/** The address of a medium's bytes in this page; it is asked for once, however many show it. */
export const loadInbound = (host: Inbound, ref: string): Promise<string> =>
  addresses.load(ref, async () => new Blob([fromBase64(await host.inbound(ref))], { type: mimeOf(ref) }));

/** Keeps that address, once it is there, until the answer is called. */
export const holdInbound = (ref: string): (() => void) => addresses.hold([ref]);

/**
 * The addresses of these media, in their order, as they come; asked for once their place is near the view, and again when
 * the gateway is back. `onMissing` hears that one could not be had.
 */
export function useInbound(
  host: Inbound,
  refs: readonly string[],
  place: RefObject<Element | null>,
  onMissing: (ref: string) => void = () => {},
): (string | undefined)[] {
  const [, redraw] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same references are the same list
  useEffect(() => {
    const letGo = addresses.hold(refs);
    let gone = false;
    let stop = () => {};
    const bring = () => {
      stop();
      const missing = refs.filter((ref) => !addresses.of(ref));
      if (missing.length === 0 || !place.current) return;
      stop = whenNear(place.current, () => {
        for (const ref of missing) {
          loadInbound(host, ref).then(
            () => !gone && redraw((times) => times + 1),
            () => !gone && onMissing(ref),
          );
        }
      });
    };
    bring();
    const endRetries = gatewayBack.subscribe(bring);
    return () => {
      gone = true;
      stop();
      endRetries();
      letGo();
    };
  }, [host, refs.join("|")]);
  return refs.map((ref) => addresses.of(ref));
}
