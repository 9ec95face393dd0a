import { type RefObject, useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { gatewayAddresses } from "../../app/surroundings/gateway.ts";
import { whenNear } from "./markdown/near.ts";
import { mimeOf } from "./names.ts";

type Inbound = Pick<Host, "inbound">;

/** What came with people's messages, by the reference under which the gateway keeps it. */
const addresses = gatewayAddresses();

/** The address of a medium's bytes in this page; it is asked for once, however many show it. */
export const loadInbound = (host: Inbound, ref: string): Promise<string> =>
  addresses.load(ref, async () => {
    const content = await host.inbound(ref);
    return URL.createObjectURL(new Blob([fromBase64(content)], { type: mimeOf(ref) }));
  });

/** The addresses of these media, in their order, as they come; asked for once their place is near the view. */
export function useInbound(
  host: Inbound,
  refs: readonly string[],
  place: RefObject<Element | null>,
): (string | undefined)[] {
  const [, redraw] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same references are the same list
  useEffect(() => {
    const missing = refs.filter((ref) => !addresses.of(ref));
    if (missing.length === 0 || !place.current) return;
    let gone = false;
    const stop = whenNear(place.current, () => {
      for (const ref of missing) {
        loadInbound(host, ref).then(
          () => !gone && redraw((times) => times + 1),
          () => {},
        );
      }
    });
    return () => {
      gone = true;
      stop();
    };
  }, [host, refs.join("|")]);
  return refs.map((ref) => addresses.of(ref));
}
