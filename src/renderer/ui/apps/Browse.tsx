import { channelInfo } from "../../../shared/local.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import {
  type CatalogEntry,
  type ConnectorDirectory,
  connected,
  connectionOf,
  type McpServer,
  matches,
  offered,
  reasonText,
} from "../../app/connectors.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { macAbilities } from "../kit/mac.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Apps.module.css";
import { ConnectedButton } from "./ConnectedButton.tsx";
import { Section, State, Words } from "./Listed.tsx";
import { MacAbilities } from "./MacAbilities.tsx";

interface BrowseProps {
  /** Nothing while it is read. */
  directory?: ConnectorDirectory;
  problem: string;
  servers: readonly McpServer[];
  local?: LocalSettings;
  query: string;
  onQuery(query: string): void;
  category: string;
  onCategory(category: string): void;
  onOpen(id: string): void;
  onCustom(): void;
  onConnected(): void;
  onAbility(id: string, on: boolean): Promise<void>;
}

const few = 6;
const customWords = "自定义 MCP 服务器 server OAuth 密钥 添加";

/** Everything that can be connected. */
export function Browse(props: BrowseProps) {
  const { directory, problem, local, query, category, onCategory, onAbility, onCustom } = props;
  const ready = directory !== undefined && (!macAbilities || local !== undefined);
  const connections = directory?.connections ?? [];
  const all = directory ? offered(directory) : [];
  const categories = [...new Set(all.map((entry) => entry.category))];
  const everything = category === "全部";
  const overview = everything && !query.trim();
  const shown = all.filter(
    (entry) => (everything || entry.category === category) && matches(query, entry.name, entry.summary),
  );
  const abilities = macAbilities ? channelInfo.filter(({ name, note }) => matches(query, name, note)) : [];

  const entries = (list: readonly CatalogEntry[]) =>
    list.map((entry) => (
      <Entry key={entry.id} entry={entry} connections={connections} onOpen={props.onOpen} />
    ));
  const more = (list: readonly unknown[], of: string) =>
    overview && list.length > few ? () => onCategory(of) : undefined;
  const fresh = shown.filter(({ id }) => !connectionOf(id, connections)).slice(0, few);
  const withMac = ready && abilities.length > 0 && (everything || category === "Mac");

  return (
    <>
      <header className={styles.top}>
        <h1>连接应用</h1>
        <ConnectedButton
          directory={directory}
          servers={props.servers}
          local={local}
          ready={ready}
          onClick={props.onConnected}
        />
      </header>
      <Field
        className={styles.search}
        value={query}
        placeholder="在应用和技能中搜索"
        aria-label="在应用和技能中搜索"
        onChange={({ target }) => props.onQuery(target.value)}
      />
      <div className={styles.chips} role="toolbar" aria-label="种类">
        {ready
          ? ["全部", ...(macAbilities ? ["Mac"] : []), ...categories, "自定义"].map((one) => (
              <button key={one} type="button" aria-pressed={one === category} onClick={() => onCategory(one)}>
                {one}
              </button>
            ))
          : Array.from({ length: few }, (_, chip) => <SkeletonBar key={chip} width={64} height={28} />)}
      </div>
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      {!ready && (
        <Section title={<SkeletonBar width={80} />}>
          {Array.from({ length: few }, (_, card) => (
            <div key={card} className={styles.entry}>
              <SkeletonBar width={40} height={40} />
              <SkeletonBar width="60%" />
            </div>
          ))}
        </Section>
      )}
      {ready && overview && fresh.length > 0 && <Section title="为你推荐">{entries(fresh)}</Section>}
      {withMac && (
        <MacAbilities
          abilities={overview ? abilities.slice(0, few) : abilities}
          local={local}
          onAll={more(abilities, "Mac")}
          onSwitch={onAbility}
        />
      )}
      {ready &&
        overview &&
        categories.map((one) => {
          const own = shown.filter((entry) => entry.category === one);
          return (
            <Section key={one} title={one} onAll={more(own, one)}>
              {entries(own.slice(0, few))}
            </Section>
          );
        })}
      {ready && !overview && shown.length > 0 && (
        <Section title={everything ? "应用" : category}>{entries(shown)}</Section>
      )}
      {ready && query.trim() && shown.length === 0 && !withMac && (
        <p className={styles.nothing}>没有找到「{query.trim()}」。</p>
      )}
      {ready && (everything || category === "自定义") && matches(query, customWords) && (
        <Section title="自定义">
          <button type="button" value="custom" className={styles.entry} onClick={onCustom}>
            <span className={styles.plus}>
              <Icon name="plus" size={20} />
            </span>
            <Words name="MCP 服务器" note="填一个地址，Bot 就能用上它的工具" />
            <State>添加</State>
          </button>
        </Section>
      )}
      <p className={styles.foot}>
        没找到想连的？有 MCP 地址的在上面「自定义」里添加，或者在对话里跟 Bot 说一句「帮我接 XX 的 MCP」。
      </p>
    </>
  );
}

interface EntryProps {
  entry: CatalogEntry;
  connections: ConnectorDirectory["connections"];
  onOpen(id: string): void;
}

function Entry({ entry: { id, name, summary, unavailable }, connections, onOpen }: EntryProps) {
  const link = connectionOf(id, connections);
  const on = link !== undefined && connected(link);
  const note = link && (on ? link.account : reasonText(link.reason));
  return (
    <button type="button" value={id} className={styles.entry} onClick={() => onOpen(id)}>
      <AppTile id={id} name={name} size={40} />
      <Words name={name} note={note || summary} />
      <State on={on} off={!link && unavailable !== ""} wrong={link && !on}>
        {on ? "已连接" : link ? "要处理" : unavailable ? "暂不可用" : "连接"}
      </State>
    </button>
  );
}
