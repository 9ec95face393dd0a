/** Where a "halvexbot:" link leads in the main window. */
export type Route =
  | { kind: "settings"; focus?: string }
  | { kind: "apps"; focus?: string }
  | { kind: "bot"; id: string }
  | { kind: "template"; id: string };

/** Reads an app link; anything else gives nothing. */
export function parseRoute(link: string | undefined): Route | undefined {
  if (!link || !URL.canParse(link)) return undefined;
  const { protocol, host, pathname, searchParams } = new URL(link);
  if (protocol !== "halvexbot:") return undefined;
  const place = (host + pathname).replace(/^\/+|\/+$/g, "");
  const id = searchParams.get("id") ?? undefined;
  const leadsTo = (name: string) => place === name || place.endsWith(`/${name}`);
  if (leadsTo("settings")) return { kind: "settings", focus: id };
  if (leadsTo("apps")) return { kind: "apps", focus: id };
  if ((place === "bot" || place.endsWith("/agent")) && id) return { kind: "bot", id };
  if (place === "template" && id && /^[a-z0-9]{12}$/.test(id)) return { kind: "template", id };
  return undefined;
}

let router: ((route: Route) => void) | undefined;
let waiting: string[] = [];

/** Installs the one handler of app links; only the main window has one. */
export function setRouter(handler: (route: Route) => void): void {
  router = handler;
  const links = waiting;
  waiting = [];
  for (const link of links) route(link);
}

/** Follows an app link and tells whether it led anywhere. */
export function route(link: string | undefined): boolean {
  const to = parseRoute(link);
  if (!to || !router) return false;
  router(to);
  return true;
}

/** As `route`, and from a window that lacks what the link names: there the main window takes it. */
export function lead(link: string): boolean {
  if (route(link)) return true;
  const isPlace = parseRoute(link) !== undefined;
  if (isPlace) location.assign(link);
  return isPlace;
}

/** Follows a link from outside the page; one that comes before the main window stands waits for it. */
export function arrive(link: string): void {
  if (router) route(link);
  else waiting.push(link);
}
