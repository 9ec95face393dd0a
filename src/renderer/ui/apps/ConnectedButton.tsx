import type { LocalSettings } from "../../../shared/records.ts";
import { type ConnectorDirectory, connected, type McpServer, ownServers } from "../../app/connectors.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { Icon } from "../kit/Icon.tsx";
import { appLogos } from "../kit/logos.ts";
import { MacIcon } from "../kit/MacIcon.tsx";
import styles from "./Apps.module.css";
import { usable } from "./MacAbilities.tsx";

interface ConnectedButtonProps {
  directory?: ConnectorDirectory;
  servers: readonly McpServer[];
  local?: LocalSettings;
  ready: boolean;
  onClick(): void;
}

/** Leads to what is connected, and shows how much that is. */
export function ConnectedButton({ directory, servers, local, ready, onClick }: ConnectedButtonProps) {
  const live = directory?.connections.filter(connected) ?? [];
  const abilities = usable(local);
  const count =
    live.length + ownServers(servers).filter(({ state }) => state === "ready").length + abilities.length;
  const logos = live.filter(({ id }) => Object.hasOwn(appLogos, id)).slice(0, 4);
  return (
    <button type="button" value="connected" className={styles.connected} disabled={!ready} onClick={onClick}>
      {ready && (
        <span className={styles.marks}>
          {logos.map(({ id, name }) => (
            <AppTile key={id} id={id} name={name} size={22} />
          ))}
          {abilities.slice(0, 4 - logos.length).map(({ id }) => (
            <MacIcon key={id} id={id} size={22} />
          ))}
        </span>
      )}
      {ready ? `已连接 ${count} 个` : "已连接"}
      {ready && <Icon name="chevron" size={13} />}
    </button>
  );
}
