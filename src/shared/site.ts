/** The host name of a site as people and pages write it, without "www."; what is no address stays as written. */
export function host(site: string): string {
  if (!site.trim()) return "";
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(site.trim()) ? site.trim() : `https://${site.trim()}`;
  const parsed = URL.canParse(address) ? new URL(address).hostname : "";
  // One word in another script is a name, such as 淘宝, which would come back as letters that nobody knows.
  const name = parsed && !/^xn--[^.]*$/.test(parsed) ? parsed : site;
  return name
    .toLowerCase()
    .replace(/^www\./, "")
    .replace(/\.$/, "");
}
