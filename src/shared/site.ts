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
