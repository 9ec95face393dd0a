import { BlockList, isIP } from "node:net";
import type { Dial } from "../link/dial.ts";

export const refusedText = "这个地址不预览";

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
  ["fc00::", 7],
  ["fe80::", 10],
] as const)
  inside.addSubnet(network, bits, "ipv6");

/** A host of this computer or its network, of which nothing is fetched for a page to show. */
export function closed(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/^\[|\]$|\.$/g, "");
  const version = isIP(host);
  if (version) return inside.check(host, version === 4 ? "ipv4" : "ipv6");
  return !host.includes(".") || /\.(localhost|local|internal)$/.test(host);
}

/** The same ways out, but not to closed hosts: a redirect doesn't lead there either. */
export const openWeb =
  (dial: Dial): Dial =>
  async (target) => {
    if (closed(target.host)) throw new Error(refusedText);
    return dial(target);
  };
