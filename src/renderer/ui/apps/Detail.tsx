import { useState } from "react";
import {
  type CatalogEntry,
  type ConnectorAccount,
  type McpServer,
  ownServers,
  unknownText,
} from "../../app/connectors.ts";
import type { SignIns } from "../../app/sign-ins.ts";
import { Named, useNamed } from "../kit/acting.ts";
import { Authorize } from "./Authorize.tsx";
import styles from "./Detail.module.css";
import { Back, Head } from "./Head.tsx";
import { OwnMcp } from "./OwnMcp.tsx";
import { Paste } from "./Paste.tsx";
import { ToolList } from "./ToolList.tsx";
import { ToolRights } from "./ToolRights.tsx";

interface DetailProps {
  /** The app or connection that was asked for. */
  id: string;
  /** Why the apps could not be read. */
  problem: string;
  signIns: SignIns;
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
  const [opened] = useState(props.link);
  // Signing in anew takes the connection away first: should that fail, there must be something to try again from.
  const link = props.link ?? (opened && { ...opened, state: "" });
  const server = ownServers(props.servers).find(({ id }) => id === props.id);
  const name = props.entry?.name || link?.name || server?.name || props.id;
  return (
    <Named value={useNamed(name)}>
      <Kind {...props} link={link} name={name} own={server !== undefined} />
    </Named>
  );
}

function Kind({ name, own, ...props }: DetailProps & { name: string; own: boolean }) {
  const { id, entry, link, problem, accounts, onBack } = props;
  const [tools, setTools] = useState<readonly string[]>();
  if (tools)
    return <ToolList servers={tools} accounts={accounts} name={name} onBack={() => setTools(undefined)} />;
  const shared = { ...props, onTools: setTools };
  if (entry?.kind === "oauth") return <Authorize {...shared} entry={entry} />;
  if (link?.id.startsWith("mcp-") && link.url) return <OwnMcp {...shared} link={link} />;
  if (entry) return <Paste {...shared} entry={entry} />;
  if (own)
    return (
      <div className={styles.detail}>
        <Head id={id} name={name} onBack={onBack} />
        <ToolRights servers={[id]} onTools={() => setTools([id])} />
      </div>
    );
  return (
    <div className={styles.detail}>
      <Back onBack={onBack} />
      <p className={styles.summary} role="status">
        {link ? `${name}是自定义的，在 Bot 的对话里管理它。` : problem || unknownText(id)}
      </p>
    </div>
  );
}
