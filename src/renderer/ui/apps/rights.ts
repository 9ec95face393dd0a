import type { ConnectorAccount, McpServer } from "../../app/connectors.ts";

/** Apps with one server an account, whose rights are set for all of it. */
export const REQUEST_APPS: ReadonlySet<string> = new Set(["x", "figma", "vercel"]);

const slotEnd = /-[2-5]$/;

export const unslotted = (id: string): string => id.replace(slotEnd, "");

/** The servers of tools that belong to one connected account. */
export function serversFor(
  { id, app, slot }: Pick<ConnectorAccount, "id" | "app" | "slot">,
  servers: readonly Pick<McpServer, "id">[],
): string[] {
  const suffix = slot > 1 ? `-${slot}` : "";
  const base = unslotted(app ?? id).replace(/-token$/, "");
  if (REQUEST_APPS.has(base)) return [base + suffix];
  if (id.startsWith("mcp-")) return [id];
  const belongs = (server: string) => {
    if (server === id || server === base + suffix) return true;
    if (!server.startsWith(`${base}-`) || !server.endsWith(suffix)) return false;
    return /^[a-z]+$/.test(server.slice(base.length + 1, server.length - suffix.length));
  };
  const own = servers.map((server) => server.id).filter(belongs);
  return [...new Set(own)].filter((server) => suffix || !slotEnd.test(server));
}

/** The servers of all accounts of an app that work. */
export const rightsOf = (accounts: readonly ConnectorAccount[], servers: readonly McpServer[]): string[] =>
  accounts.filter(({ state }) => state === "connected").flatMap((account) => serversFor(account, servers));
