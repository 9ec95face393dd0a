import { type LookupAddress, lookup } from "node:dns";
import { BlockList, isIP } from "node:net";
import type { Dial } from "./dial.ts";

export const insideText = "这个地址不预览";

const inside = new BlockList();
for (const [network, bits] of [
  ["0.0.0.0", 8],
  ["10.0.0.0", 8],
  ["100.64.0.0", 10],
  ["127.0.0.0", 8],
  ["169.254.0.0", 16],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
] as const)
  inside.addSubnet(network, bits, "ipv4");
for (const [network, bits] of [
  ["::", 127],
  ["fd00::", 8], // the other half of these is given to no network; some proxies answer every name with it
  ["fe80::", 10],
] as const)
  inside.addSubnet(network, bits, "ipv6");

/** A host of this computer or its network, of which nothing is fetched for a page to show. */
export function isInside(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/^\[|\]$|\.$/g, "");
  const version = isIP(host);
  if (version) return inside.check(host, version === 4 ? "ipv4" : "ipv6");
  return !host.includes(".") || /\.(localhost|local|internal)$/.test(host);
}

/** What this computer knows of a name; a proxy may know one that it doesn't. */
const addressesOf = (hostname: string): Promise<LookupAddress[]> =>
  new Promise((done) => {
    lookup(hostname, { all: true }, (error, addresses) => done(error ? [] : addresses));
  });

/** Where a host of the web is; fails for one inside, also when only its name leads there. */
export async function openAddresses(hostname: string, ask = addressesOf): Promise<LookupAddress[]> {
  const found = isInside(hostname) || isIP(hostname) ? [] : await ask(hostname);
  if (isInside(hostname) || found.some(({ address }) => isInside(address))) throw new Error(insideText);
  return found;
}

/** The same ways out, but only to the web: neither a redirect nor a name leads inside. */
export const openWeb =
  (dial: Dial, ask = addressesOf): Dial =>
  async (target) =>
    dial({ ...target, addresses: await openAddresses(target.host, ask) });
