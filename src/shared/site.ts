/** Some page can have this host name: a shop's mere name no page ever matches. */
export const isHost = (name: string): boolean => /^[\w.:[\]-]+$/.test(name);

/** The host name of a site as people and pages write it, without "www."; what is no address stays as written. */
export function host(site: string): string {
  if (!site.trim()) return "";
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(site.trim()) ? site.trim() : `https://${site.trim()}`;
  // One Chinese word is a name, such as 淘宝, which would come back as letters that nobody knows. Other scripts have
  // letters that look like Latin ones, or like a dot.
  const isName = /^\w*\p{Script=Han}[\w\p{Script=Han}]*$/u.test(site.trim());
  const name = URL.canParse(address) && !isName ? new URL(address).hostname : site;
  return name
    .toLowerCase()
    .replace(/^www\./, "")
    .replace(/\.$/, "");
}
