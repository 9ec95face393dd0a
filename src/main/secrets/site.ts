import { getDomain } from "tldts";

/**
 * What of a host name somebody had to register, by the public suffix list: two customers of one provider of sites
 * are strangers. An address of numbers, or a name that is a suffix itself, stands for itself alone.
 * So does what is no host name, whatever host a reader might find in it.
 */
export const registrable = (name: string): string =>
  getDomain(name, { allowPrivateDomains: true, extractHostname: false }) ?? name;
