import { webAddress } from "../../../shared/read.ts";

/** What makes an element `a` lead to an outside address; nothing where there is no web address. */
export const outside = (address: string | undefined) =>
  webAddress(address, Number.POSITIVE_INFINITY) ? { href: address, target: "_blank", rel: "noreferrer" } : {};

/** Opens an outside address in the system's browser. A link does it better wherever there can be one. */
export function open(address: string | undefined): void {
  const url = webAddress(address, Number.POSITIVE_INFINITY);
  if (url) window.open(url, "_blank", "noopener,noreferrer");
}
