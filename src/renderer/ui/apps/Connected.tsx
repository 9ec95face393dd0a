import { many, shape, string } from "../../../shared/read.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import {
  appOf,
  type ConnectorAccount,
  connected,
  type McpServer,
  ownServers,
  reasonText,
  whoOf,
} from "../../app/connectors.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { MacIcon } from "../kit/MacIcon.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import styles from "./Apps.module.css";
import { Section, State, Words } from "./Listed.tsx";
import { usable } from "./MacAbilities.tsx";
import { Servers } from "./Servers.tsx";

interface ConnectedProps {
  connections?: readonly ConnectorAccount[];
  /** Why they could not be read. */
  problem: string;
  servers: readonly McpServer[];
  local?: LocalSettings;
  onBack(): void;
  onOpen(id: string, server?: boolean): void;
  onChanged(): void;
}

const ownSources = /workspace|workshop|managed|personal|agent/;

/** All that the Bots can use now. */
export function Connected({
  connections,
  problem,
  servers,
  local,
  onBack,
  onOpen,
  onChanged,
}: ConnectedProps) {
  const abilities = local ? usable(local) : [];
  const own = ownServers(servers);
  return (
    <>
      <header className={styles.top}>
        <Button size={28} tone="bare" icon="back" onClick={onBack}>
          连接应用
        </Button>
        <h1>管理插件和技能</h1>
      </header>
      <Section title="已安装">
        {!connections && <SkeletonRows count={3} />}
        {connections?.length === 0 && (
          <p className={styles.nothing} data-tone={problem ? "error" : undefined}>
            {problem || "还没有"}
          </p>
        )}
        {connections?.map((link) => {
          const on = connected(link);
          const name = link.name || link.id;
          const secret = link.kind === "secret" ? `密钥 · ${link.env}` : "";
          return (
            <button key={link.id} type="button" className={styles.entry} onClick={() => onOpen(link.id)}>
              <AppTile id={appOf(link)} name={name} size={40} />
              <Words
                name={link.slot > 1 || link.label ? `${name} · ${whoOf(link)}` : name}
                note={on ? link.account || secret : reasonText(link.reason) || "要处理"}
              />
              <State on={on} wrong={!on}>
                {on ? "已连接" : "要处理"}
              </State>
            </button>
          );
        })}
      </Section>
      <Servers servers={own} onOpen={onOpen} onChanged={onChanged} />
      {abilities.length > 0 && (
        <Section title="这台 Mac">
          {abilities.map(({ id, name, note }) => (
            <div key={id} className={styles.entry}>
              <MacIcon id={id} size={40} />
              <Words name={name} note={note} />
              <State on>已连接</State>
            </div>
          ))}
        </Section>
      )}
      <Skills />
    </>
  );
}

/** What a Bot has learnt by itself or was taught. */
function Skills() {
  const [bot, { host }] = useStore(({ defaultId, selection }) => defaultId ?? selection);
  const { data } = useRemote(`private-skills:${bot}`, async () => {
    if (bot === undefined) return [];
    const { skills } = (await host.call("skills.status", { agentId: bot })) as { skills?: unknown };
    return many(shape({ name: string, description: string, source: string }))(skills).filter(
      ({ name, source }) => name && ownSources.test(source),
    );
  });
  return (
    <Section title="私有技能">
      {!data && <SkeletonRows count={2} />}
      {data?.length === 0 && (
        <p className={styles.nothing}>
          Bot 自己学会的、你教给它的技能会出现在这里。在对话里说「教你一件事」就能开始。
        </p>
      )}
      {data?.map(({ name, description }) => (
        <div key={name} className={styles.entry}>
          <span className={styles.plus}>
            <Icon name="note" size={18} />
          </span>
          <Words name={name} note={description} />
        </div>
      ))}
    </Section>
  );
}
