import { useCallback } from "react";
import type { Host } from "../../shared/channels.ts";
import { type ConnectorDirectory, loadDirectory, loadServers, type McpServer } from "./connectors.ts";
import { useRemote } from "./surroundings/remote.ts";

interface Directory {
  /** Empty where it can't be had; nothing until that is known. */
  known?: ConnectorDirectory;
  /** Why it can't be had. */
  problem: string;
  servers: readonly McpServer[];
  reload(): void;
}

const nothing: ConnectorDirectory = { catalog: [], connections: [] };
const noServers: readonly McpServer[] = [];

/** The apps and servers that the Bots can use, or could. */
export function useDirectory(host: Pick<Host, "session">): Directory {
  const {
    data,
    error,
    reload: again,
  } = useRemote("connectors", () => loadDirectory(host), { onReturn: true });
  const mcp = useRemote("mcp", () => loadServers(host), { onReturn: true });
  const { reload: serversAgain } = mcp;
  const reload = useCallback(() => {
    void again();
    void serversAgain();
  }, [again, serversAgain]);
  return {
    known: data ?? (error ? nothing : undefined),
    problem: data ? "" : error,
    servers: mcp.data ?? noServers,
    reload,
  };
}
