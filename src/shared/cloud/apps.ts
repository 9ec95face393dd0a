// Apps that Bots may use, and the servers of tools behind them.

/** Why a connection isn't there: "rejected", "network", "insufficient", "missing_required_fields" … */
type Reason = string;

interface CatalogApp {
  id: string;
  name: string;
  summary: string;
  category: string;
  /** Signed in to in the browser; any other takes the person's values. */
  kind?: "oauth";
  scopes: readonly { id: string; text: string }[];
  fields: readonly { key: string; label: string; required: boolean; secret: boolean }[];
  createUrl?: string;
  unavailable?: boolean | string;
  alternateOf?: string;
  via?: string;
}

interface AppConnection {
  id: string;
  app?: string;
  name?: string;
  /** Any other state is a problem. */
  state: "connected" | (string & {});
  reason?: Reason;
  account?: string;
  label?: string;
  slot?: number;
  kind?: "secret" | "oauth";
  env?: string;
  checkedAt: number;
  url?: string;
}

interface McpServerRow {
  id: string;
  name: string;
  url?: string;
  transport: string;
  state: "ready" | "disabled" | "unusable" | "needs_connect" | "needs_reauth";
  reason?: string;
  toolCount?: number;
}

export interface AppPaths {
  "GET /session/connectors": () => {
    catalog: readonly CatalogApp[];
    connections: readonly AppConnection[];
  };
  /** A page to sign in at. The connection's `checkedAt` rises once that is done. */
  "POST /session/connectors/:id/start": (body: { another?: true }) => { url: string; id?: string };
  /** Also for "secret-<name>", with the value `token`. When `restarting`, the gateway drops for some 20 s. */
  "POST /session/connectors/:id": (body: { values: Readonly<Record<string, string>>; another?: true }) => {
    state: "connected" | (string & {});
    account?: string;
    env?: string;
    reason?: Reason;
    restarting?: boolean;
  };
  "PATCH /session/connectors/:id": (body: { label: string }) => void;
  "DELETE /session/connectors/:id": () => { revoked: boolean; reason?: Reason };

  "GET /session/mcp": () => readonly McpServerRow[];
  /** `open`, `connected`, or `loopback` with `register`: who signs in, and where. */
  "POST /session/connectors/mcp/start": (body: { url: string; name: string }) => {
    id?: string;
    name?: string;
    open?: true;
    connected?: true;
    account?: string;
    url?: string;
    loopback?: true;
    register?: true;
    reason?: Reason;
  };
  /** The addresses of the server's sign-in. */
  "POST /session/connectors/mcp/plan": (body: { url: string }) => {
    url: string;
    register: string;
    authorize: string;
    token: string;
    scopes?: readonly string[];
    resource?: string;
  };
  "POST /session/connectors/:id/adopt": (body: {
    url: string;
    name: string;
    client: { id: string; secret?: string };
    tokens: unknown;
  }) => { tools: number; account?: string };
}
