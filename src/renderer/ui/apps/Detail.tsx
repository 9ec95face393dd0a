import { useState } from "react";
import type { CatalogEntry, ConnectorAccount, McpServer } from "../../app/connectors.ts";
import { Authorize } from "./Authorize.tsx";
import { OwnMcp } from "./OwnMcp.tsx";
import { Paste } from "./Paste.tsx";
import { ToolList } from "./ToolList.tsx";

export interface DetailProps {
  entry?: CatalogEntry;
  /** The connection that was opened. */
  link?: ConnectorAccount;
  /** The app's connections. */
  accounts: readonly ConnectorAccount[];
  /** Connects the same app by pasted values. */
  alternate?: CatalogEntry;
  servers: readonly McpServer[];
  onOpen(id: string): void;
  onBack(): void;
  onChanged(): void;
}

export interface AppViewProps extends DetailProps {
  /** Shows the tools of these servers one by one. */
  onTools(servers: readonly string[]): void;
}

/** One app or connection. */
export function Detail(props: DetailProps) {
  const { entry } = props;
  const [tools, setTools] = useState<readonly string[]>();
  const [opened] = useState(props.link);
  // Signing in anew takes the connection away first: should that fail, there must be something to try again from.
  const link = props.link ?? (opened && { ...opened, state: "" });
  const name = entry?.name || link?.name || link?.id || "";
  if (tools) return <ToolList servers={tools} name={name} onBack={() => setTools(undefined)} />;
  const shared = { ...props, link, onTools: setTools };
  if (entry?.kind === "oauth") return <Authorize {...shared} entry={entry} />;
  if (link?.id.startsWith("mcp-") && link.url) return <OwnMcp {...shared} link={link} />;
  return <Paste {...shared} />;
}
