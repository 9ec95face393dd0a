import { getDomain } from "tldts";

/** The host name of a site as people and pages write it, without "www."; what is no address stays as written. */
export function host(site: string): string {
  if (!site.trim()) return "";
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(site.trim()) ? site.trim() : `https://${site.trim()}`;
  const name = URL.canParse(address) ? new URL(address).hostname : site;
  return name
    .toLowerCase()
    .replace(/^www\./, "")
    .replace(/\.$/, "");
}

/**
 * What of a host name somebody had to register, by the public suffix list: two customers of one provider of sites
 * are strangers. An address of numbers, or a name that is a suffix itself, stands for itself alone.
 */
export const registrable = (name: string): string => getDomain(name, { allowPrivateDomains: true }) ?? name;
