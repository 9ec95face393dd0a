import { toolModeNames } from "../../../shared/local.ts";
import { type Raw, record, string } from "../../../shared/read.ts";
import type { ToolMode } from "../../../shared/records.ts";
import { REQUEST_APPS, unslotted } from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Button } from "../kit/Button.tsx";
import { useChosen } from "../kit/chosen.ts";
import { Icon } from "../kit/Icon.tsx";
import { Choice, Group, Row } from "../kit/Settings.tsx";
import styles from "./Detail.module.css";

const MODES = ["always", "review", "ask", "never"] as const satisfies ToolMode[];

export const modeOptions = MODES.map((value) => ({ value, label: toolModeNames[value] }));

type Kind = "reads" | "writes";

/** The gateway's plugin is older than this application. */
const unsupported = (error: string): boolean => /unknown method|not found|unsupported/i.test(error);

const tierOf = (policy: Raw, server: string, kind: Kind): string =>
  string(record(record(policy.servers)[server])[kind]) || string(record(policy.defaults)[kind]);

interface ToolRightsProps {
  servers: readonly string[];
  onTools(): void;
}

/** What the Bots may do with an app without asking. */
export const ToolRights = (props: ToolRightsProps) => props.servers.length > 0 && <Rights {...props} />;

function Rights({ servers, onTools }: ToolRightsProps) {
  const { host } = useOps();
  const { data, error, reload } = useRemote(
    "tool-policy",
    async (): Promise<Raw> => record(await host.call("halvex.tools.policy")),
  );
  const unread = error && !data;
  if (unread)
    return (
      <Group
        title="Bot 用它时"
        note={unsupported(error) ? "Bot 的电脑更新一次后，才能在这里设权限。" : error}
      >
        {null}
      </Group>
    );
  if (!data) return null;

  const choose = async (kind: Kind, tier: ToolMode) => {
    try {
      for (const server of servers) await host.call("halvex.tools.set", { server, [kind]: tier });
    } finally {
      // Some of them may have it.
      await reload();
    }
  };
  const row = (kind: Kind, title: string) => (
    <RightsRow
      name={`${servers.join()} ${kind}`}
      title={title}
      tiers={[...new Set(servers.map((server) => tierOf(data, server, kind)))]}
      onChoose={(tier) => choose(kind, tier)}
    />
  );
  const own = servers.reduce(
    (sum, server) => sum + Object.keys(record(record(record(data.servers)[server]).tools)).length,
    0,
  );
  return (
    <Group
      title="Bot 用它时"
      note={`自动审查：发信、花钱、删除、公开分享这类才会问你。${own > 0 ? "单独设过的工具不跟着这里变。" : ""}`}
    >
      {row("reads", "查看和搜索")}
      {row("writes", "改动、发送、删除")}
      {!servers.every((server) => REQUEST_APPS.has(unslotted(server))) && (
        <Row title="按工具单独设">
          <Button
            size={28}
            tone="bare"
            className={styles.row}
            aria-label={`按工具单独设${own > 0 ? ` ${own} 个` : ""}`}
            onClick={onTools}
          >
            {own > 0 && `${own} 个`}
            <Icon name="chevron" size={13} />
          </Button>
        </Row>
      )}
    </Group>
  );
}

interface RightsRowProps {
  name: string;
  title: string;
  /** What holds for the servers: more than one where they differ. */
  tiers: readonly string[];
  onChoose(tier: ToolMode): Promise<void>;
}

const differing = { value: "mixed", label: "各不相同" };

function RightsRow({ name, title, tiers, onChoose }: RightsRowProps) {
  const { shown, problem, choose } = useChosen(name, tiers.length > 1 ? differing.value : tiers[0]!, (tier) =>
    onChoose(tier as ToolMode),
  );
  return (
    <Row title={title} note={problem} tone={problem ? "warning" : undefined}>
      <Choice
        label={title}
        value={shown}
        options={shown === differing.value ? [differing, ...modeOptions] : modeOptions}
        onChange={(tier) => tier !== differing.value && choose(tier)}
      />
    </Row>
  );
}
