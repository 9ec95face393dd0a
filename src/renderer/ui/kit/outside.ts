import { webAddress } from "../../../shared/read.ts";
import { host } from "../../../shared/site.ts";

/**
 * What makes an element `a` lead to an outside address; nothing where there is no web address. Whose site that is, its
 * words needn't say.
 */
export const outside = (address: string | undefined) =>
  webAddress(address, Number.POSITIVE_INFINITY)
    ? { href: address, target: "_blank", rel: "noreferrer", title: host(address!) }
    : {};

/** Opens an outside address in the system's browser. A link does it better wherever there can be one. */
export function open(address: string | undefined): void {
  const url = webAddress(address, Number.POSITIVE_INFINITY);
  if (url) window.open(url, "_blank", "noopener,noreferrer");
}
