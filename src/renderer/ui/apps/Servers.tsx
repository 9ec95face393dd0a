import { useState } from "react";
import { type McpServer, serverText } from "../../app/connectors.ts";
import { removeServer } from "../../app/servers.ts";
import { useOps } from "../../app/store/store.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { useActing } from "../kit/acting.ts";
import { IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import styles from "./Apps.module.css";
import { Section, State, Words } from "./Listed.tsx";

interface ServersProps {
  servers: readonly McpServer[];
  onOpen(id: string, server: boolean): void;
  onChanged(): void;
}

/** The servers that the person added and the gateway's configuration holds. */
export function Servers({ servers, onOpen, onChanged }: ServersProps) {
  const store = useOps();
  const [leaving, setLeaving] = useState("");
  const { busy, problem, act } = useActing();

  const remove = async () => {
    await act(`remove ${leaving}`, () => removeServer(store, leaving).finally(onChanged));
    setLeaving("");
  };

  // How removing the last one ended is still to be read.
  if (servers.length === 0 && !problem) return null;
  return (
    <Section title="MCP 服务器">
      {problem && (
        <p className={styles.nothing} data-tone="error" role="alert">
          {problem}
        </p>
      )}
      {servers.map(({ id, name, reason, toolCount, url, transport, state }) => (
        <div key={id} className={styles.server}>
          <button type="button" className={styles.entry} onClick={() => onOpen(id, true)}>
            <AppTile id={id} name={name || id} size={40} />
            <Words
              name={name || id}
              note={reason || (toolCount ? `${toolCount} 个工具` : url || transport)}
            />
            <State on={state === "ready"} wrong={state !== "ready"}>
              {serverText(state)}
            </State>
          </button>
          <IconButton name="close" label={`移除 ${name || id}`} onClick={() => setLeaving(id)} />
        </div>
      ))}
      {leaving && (
        <Confirm
          title={`移除 ${leaving}？`}
          action="移除"
          danger
          busy={busy !== ""}
          onCancel={() => setLeaving("")}
          onConfirm={() => void remove()}
        >
          Bot 不再能用它的工具，存下的令牌也会删掉。
        </Confirm>
      )}
    </Section>
  );
}
