import { getDomain } from "tldts";

/**
 * What of a host name somebody had to register, by the public suffix list: two customers of one provider of sites
 * are strangers. An address of numbers, or a name that is a suffix itself, stands for itself alone.
 */
export const registrable = (name: string): string => getDomain(name, { allowPrivateDomains: true }) ?? name;
