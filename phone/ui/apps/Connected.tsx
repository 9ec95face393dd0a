/*
 * Lists what is already in use in three groups: connected apps, MCP servers and private skills.
 * Connections and servers come in as props, while the skills are read through a hook from
 * Apps.tsx. For connections and skills, undefined means still being read and an empty list means
 * there are none, and the placeholder rows depend on that difference.
 */
import {
  type ConnectorAccount,
  connected,
  type McpServer,
  reasonText,
  serverText,
} from "../../../src/renderer/app/connectors.ts";
import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { LinkRow } from "../kit/LinkRow.tsx";
import styles from "./Apps.module.css";
import { useSkills } from "./Apps.tsx";

interface ConnectedProps {
  /**
   * When this is missing or empty, one row stands in for the list: the problem if there is one,
   * else that there are none yet or that they are being read.
   */
  connections?: readonly ConnectorAccount[];
  /** Why they could not be read. */
  problem: string;
  servers: readonly McpServer[];
  /**
   * Receives the connection's id, which can differ from the app id used for the tile. Server rows
   * do not call it.
   */
  onOpen(id: string): void;
}

/**
 * The first text that is not empty wins: the reason, then the tool count, then the address, then
 * the transport. Three tools read "3 个工具", while a count of 0 falls through to the address.
 */
const aboutServer = ({ reason, toolCount, url, transport }: McpServer): string =>
  reason || (toolCount ? `${toolCount} 个工具` : url || transport);

/** What the Bots can use already. */
export function Connected({ connections, problem, servers, onOpen }: ConnectedProps) {
  const skills = useSkills();
  return (
    <>
      <Group title="已连接的应用">
        {connections?.length ? (
          connections.map((link) => {
            const on = connected(link);
            // A working connection is described by its account, or else by the name of the key in
            // env. One that is not working gives its reason, or a general word when there is none.
            const about = on
              ? link.account || (link.env && `密钥 · ${link.env}`)
              : reasonText(link.reason) || "要处理";
            return (
              <LinkRow
                key={link.id}
                face={<AppTile id={link.app ?? link.id} name={link.name || link.id} size={36} />}
                title={link.name || link.id}
                note={about}
                value={
                  <span className={styles.state} data-on={on || undefined} data-wrong={!on || undefined}>
                    {on ? "已连接" : "要处理"}
                  </span>
                }
                onClick={() => onOpen(link.id)}
              />
            );
          })
        ) : (
          <Row title={problem || (connections ? "还没有" : "正在读取…")} />
        )}
      </Group>
      {servers.length > 0 && (
        <Group title="MCP 服务器">
          {servers.map((server) => (
            <LinkRow
              key={server.id}
              face={<AppTile id={server.id} name={server.name || server.id} size={36} />}
              title={server.name || server.id}
              note={aboutServer(server)}
              value={
                <span
                  className={styles.state}
                  data-on={server.state === "ready" || undefined}
                  data-wrong={server.state !== "ready" || undefined}
                >
                  {serverText(server.state)}
                </span>
              }
            />
          ))}
        </Group>
      )}
      <Group title="私有技能">
        {skills?.map(({ name, summary }) => (
          <Row key={name} title={name} note={summary} />
        ))}
        {!skills?.length && (
          <Row
            title={
              skills
                ? "Bot 自己学会的、你教给它的技能会出现在这里。在对话里说「教你一件事」就能开始。"
                : "正在读取…"
            }
          />
        )}
      </Group>
    </>
  );
}
