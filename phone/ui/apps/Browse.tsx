/*
 * Lists what can be connected, narrowed by a category chip and by the query from the parent.
 * Offered entries are filtered, then each is paired with its connection to choose the words on its
 * row. The row for a server of one's own is not in the directory and follows the same two filters
 * by hand.
 */
import { useState } from "react";
import {
  type ConnectorDirectory,
  connected,
  connectionOf,
  matches,
  offered,
} from "../../../src/renderer/app/connectors.ts";
import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import { Group } from "../../../src/renderer/ui/kit/Settings.tsx";
import { SkeletonRows } from "../../../src/renderer/ui/kit/Skeleton.tsx";
import { LinkRow } from "../kit/LinkRow.tsx";
import styles from "./Apps.module.css";

interface BrowseProps {
  /** Nothing while it is read. */
  directory?: ConnectorDirectory;
  problem: string;
  query: string;
  onOpen(id: string): void;
  onCustom(): void;
}

/**
 * These two labels are also the values held in category, side by side with the names from the
 * catalog. The chips use them as React keys too, so the strings must stay distinct.
 */
const every = "全部";
const own = "自定义";

/** Everything that can be connected. */
export function Browse({ directory, problem, query, onOpen, onCustom }: BrowseProps) {
  // The state hook has to stay above the early return, since React needs the same hooks in the
  // same order on each render.
  const [category, setCategory] = useState(every);
  if (!directory) return <SkeletonRows count={8} />;
  const all = offered(directory);
  // An entry must pass both tests: the chosen category, or the chip for all, and the query against
  // its name or summary.
  const shown = all.filter(
    (entry) =>
      (category === every || entry.category === category) && matches(query, entry.name, entry.summary),
  );
  // The chips are built from all entries, not the shown ones, so typing a query does not take
  // categories away.
  return (
    <>
      <div className={styles.chips} role="toolbar" aria-label="种类">
        {[every, ...new Set(all.map((entry) => entry.category)), own].map((one) => (
          <button key={one} type="button" aria-pressed={one === category} onClick={() => setCategory(one)}>
            {one}
          </button>
        ))}
      </div>
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      {shown.length > 0 && (
        <Group title={category === every ? "为你推荐" : category}>
          {shown.map(({ id, name, summary }) => {
            const link = connectionOf(id, directory.connections);
            // There are three cases: no link offers to connect, a connected link shows its account
            // if it has one, and a link that is not connected is marked as needing attention.
            const on = link !== undefined && connected(link);
            return (
              <LinkRow
                key={id}
                face={<AppTile id={id} name={name} size={36} />}
                title={name}
                note={(on && link.account) || summary}
                value={
                  <span
                    className={styles.state}
                    data-on={on || undefined}
                    data-wrong={(link && !on) || undefined}
                  >
                    {on ? "✓ 已连接" : link ? "要处理" : "连接"}
                  </span>
                }
                onClick={() => onOpen(id)}
              />
            );
          })}
        </Group>
      )}
      {(category === every || category === own) && matches(query, "自定义 MCP 密钥") && (
        <Group title={own}>
          <LinkRow
            icon="plus"
            title="MCP 服务器"
            note="填一个地址，Bot 就能用上它的工具"
            value="添加"
            onClick={onCustom}
          />
        </Group>
      )}
      <p className={styles.note}>没找到想连的？在对话里跟 Bot 说一句「帮我连 XX」，它会去查怎么接。</p>
    </>
  );
}
