import { type ReactNode, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import { record, records, string } from "../../../shared/read.ts";
import { abilityOf, type DeviceUse, paramLines } from "../../app/model/steps.ts";
import { cached, useRemote } from "../../app/surroundings/remote.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Icon, type IconName } from "../kit/Icon.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./Device.module.css";
import { Frame, Head } from "./parts/Frame.tsx";

export interface DeviceCardProps {
  use: DeviceUse;
  onSettings(): void;
}

const tones: Record<DeviceUse["state"], { text: string; icon: IconName }> = {
  ok: { text: "已允许", icon: "check" },
  running: { text: "正在用", icon: "clock" },
  denied: { text: "没允许", icon: "close" },
  failed: { text: "没成功", icon: "close" },
};

const rawId = /^[\da-f]{32,}$/i;

interface Node {
  id: string;
  name: string;
}

/** The gateway is asked once, however many cards come into view. */
const nodesOf = async (host: Pick<Host, "call">): Promise<readonly Node[]> =>
  cached<readonly Node[]>("nodes") ??
  records(record(await host.call("node.list")).nodes).map(({ nodeId, displayName }) => ({
    id: string(nodeId),
    name: string(displayName),
  }));

/** What a Bot did with something that a device of the person's can do. */
export function DeviceCard({ use, onSettings }: DeviceCardProps): ReactNode {
  const { command, node, params, state, note } = use;
  const { host } = usePage();
  const [open, setOpen] = useState(false);
  const { data: nodes = [] } = useRemote("nodes", () => nodesOf(host), { persist: false });
  const { data: mine } = useRemote("device", async () => (await host.info()).device);
  const known = nodes.find(({ id, name }) => id === node || name === node);
  const name = known?.name || (rawId.test(node) ? "你的设备" : node);
  const { title, icon } = abilityOf(command);
  const lines = paramLines(params);
  const tone = tones[state];
  return (
    <Frame label={title}>
      <Head mark={icon as IconName} title={title} note={name}>
        {(lines.length > 0 || note) && (
          <IconButton
            className={styles.turn}
            name="down"
            label={open ? "收起" : "展开"}
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          />
        )}
      </Head>
      {open && (
        <div className={styles.details}>
          {lines.map((line) => (
            <p key={line}>{line}</p>
          ))}
          {note && <p data-note>{note}</p>}
        </div>
      )}
      <footer className={styles.foot}>
        <span data-state={state}>
          <Icon name={tone.icon} size={14} />
          {tone.text}
        </span>
        {mine && mine === name ? (
          <Button size={28} onClick={onSettings}>
            设置
          </Button>
        ) : (
          <small>在 {name} 上管理</small>
        )}
      </footer>
    </Frame>
  );
}
