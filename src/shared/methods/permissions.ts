// What Bots may do: questions to the person, standing rules, and the tools of servers.

export type GatewayDecision = "allow-once" | "allow-always" | "deny";

/** A command that waits for the person's word. */
export interface ExecQuestion {
  id: string;
  expiresAtMs?: number;
  request: {
    command: string;
    sessionKey?: string;
    cwd?: string;
    warningText?: string;
    commandAnalysis?: { warningLines: readonly string[] };
    allowedDecisions?: readonly GatewayDecision[];
  };
}

/** A tool call that waits for the person's word. */
export interface PluginQuestion {
  id: string;
  expiresAtMs?: number;
  request: {
    pluginId: string;
    /** "<server>__<tool>". */
    toolName: string;
    title?: string;
    /** The reason, a line "---", and the parameters as JSON. */
    description: string;
    sessionKey?: string;
    allowedDecisions?: readonly GatewayDecision[];
  };
}

/** When a tool is used without asking, after a review, after asking, or never. */
export type ToolTier = "always" | "review" | "ask" | "never";

interface ServerTools {
  server: string;
  name: string;
  /** `own` marks a tier that the person set for this tool alone. */
  tools: readonly { name: string; title?: string; description?: string; own?: boolean; tier: ToolTier }[];
}

export interface PermissionMethods {
  "exec.approval.list": () => readonly ExecQuestion[];
  "exec.approval.resolve": (params: { id: string; decision: GatewayDecision }) => void;
  "plugin.approval.list": () => readonly PluginQuestion[];
  "plugin.approval.resolve": (params: { id: string; decision: GatewayDecision }) => void;
  /** Shows this Mac's question on the person's other devices, too; answers at once. */
  "plugin.approval.request": (params: {
    pluginId: "halvex-mac";
    title: string;
    description: string;
    toolName: string;
    sessionKey?: string;
    timeoutMs: number;
    twoPhase: true;
    allowedDecisions: readonly GatewayDecision[];
  }) => { id: string };

  /** Sentences that say when to ask and what needs no asking. */
  "halvex.rules.list": () => { ask: readonly string[]; allow: readonly string[] };
  "halvex.rules.set": (params: { ask: readonly string[]; allow: readonly string[] }) => void;
  "halvex.tools.policy": () => {
    defaults: { reads: ToolTier; writes: ToolTier };
    servers: Readonly<
      Record<string, { reads?: ToolTier; writes?: ToolTier; tools?: Readonly<Record<string, ToolTier>> }>
    >;
  };
  "halvex.tools.list": (params: { server: string }) => ServerTools;
  /** The server's tier for reads or writes, or one tool's; null goes back to the server's. A tool answers the list. */
  "halvex.tools.set": (params: {
    server: string;
    reads?: ToolTier | null;
    writes?: ToolTier | null;
    tool?: string;
    tier?: ToolTier | null;
  }) => ServerTools;
  "halvex.draft.approve": (params: { to: string; subject: string; text: string }) => void;
}
