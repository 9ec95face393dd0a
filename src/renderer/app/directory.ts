import type { Host } from "../../shared/channels.ts";
import { type ConnectorDirectory, loadDirectory, type McpServer, readServers } from "./connectors.ts";
import { useRemote } from "./surroundings/remote.ts";

export interface Directory {
  /** Empty where it can't be had; nothing until that is known. */
  known?: ConnectorDirectory;
  problem: string;
  servers: readonly McpServer[];
  reload(): void;
}

const nothing: ConnectorDirectory = { catalog: [], connections: [] };

/** The apps and servers that the Bots can use, or could. */
export function useDirectory(host: Pick<Host, "session">): Directory {
  const directory = useRemote("connectors", () => loadDirectory(host));
  const mcp = useRemote("mcp", async () => readServers(await host.session("/session/mcp")));
  return {
    known: directory.data ?? (directory.error ? nothing : undefined),
    problem: directory.error,
    servers: mcp.data ?? [],
    reload() {
      void directory.reload();
      void mcp.reload();
    },
  };
}
