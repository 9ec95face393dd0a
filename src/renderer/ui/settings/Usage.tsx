import { useState } from "react";
import { modelLabel } from "../../app/model/models.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { costText, fmt, parse, type UsageReport } from "../entry/usage.ts";
import { Choice, Group, LoadingGroup, Row } from "../kit/Settings.tsx";
import { Meter } from "./Meter.tsx";
import styles from "./Pages.module.css";
import { PlanGroup } from "./Plan.tsx";

type Range = "7d" | "30d" | "90d";

const ranges: { value: Range; label: string }[] = [
  { value: "7d", label: "最近 7 天" },
  { value: "30d", label: "最近 30 天" },
  { value: "90d", label: "最近 90 天" },
];

const notLinked = "连上之后才能看用量。";

/** What the Bots use, and what it costs. */
export function Usage() {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const [range, setRange] = useState<Range>("30d");
  const load = async () => {
    if (!ready) throw new Error(notLinked);
    const [usage, status] = await Promise.all([
      host.call("sessions.usage", { agentScope: "all", range, mode: "gateway", limit: 1 }),
      host.call("usage.status").catch(() => undefined),
    ]);
    return parse(usage, status);
  };
  const { data, error } = useRemote(`usage:${range}`, load, { keep: true });
  const problem = error !== notLinked && ready && error;
  return (
    <>
      <PlanGroup />
      {problem && (
        <Group title="用量" note={problem}>
          {null}
        </Group>
      )}
      {!data &&
        !problem &&
        (ready ? <LoadingGroup title="用量" rows={4} /> : <p className={styles.said}>{notLinked}</p>)}
      {data && <Report report={data} range={range} onRange={setRange} />}
    </>
  );
}

interface ReportProps {
  report: UsageReport;
  range: Range;
  onRange(range: Range): void;
}

function Report({ report, range, onRange }: ReportProps) {
  const [bots] = useStore((state) => state.bots);
  const nameOf = (id: string) => bots.find((bot) => bot.id.toLowerCase() === id.toLowerCase())?.name ?? id;
  const { messages, input, output, cached, tokens, daily, models, windows } = report;
  const peak = Math.max(1, ...daily.map((one) => one.tokens));
  return (
    <>
      {windows.length > 0 && (
        <Group title="用量限额" note="模型服务报的用量，按周期重置。">
          {windows.map(({ label, percent, resetAt }, index) => (
            <Row key={index} title={label} note={resetText(resetAt)}>
              <Meter percent={percent} />
              <span className={styles.value}>{Math.round(percent)}%</span>
            </Row>
          ))}
        </Group>
      )}
      <Group
        title="Bot 用量"
        note={`输入 ${fmt(input)} · 输出 ${fmt(output)} · 估算花费 ${costText(report)}，不是账单`}
      >
        <Row title="时间范围">
          <Choice
            label="时间范围"
            value={range}
            options={ranges}
            onChange={(next) => onRange(next as Range)}
          />
        </Row>
        <div className={styles.tiles}>
          <div>
            <b>{messages.toLocaleString()}</b>
            <span>条消息</span>
          </div>
          <div>
            <b>{fmt(tokens)}</b>
            <span>Token</span>
          </div>
          <div>
            <b>{fmt(cached)}</b>
            <span>命中缓存</span>
          </div>
        </div>
        <div className={styles.days} role="img" aria-label="每天的 Token 用量">
          {daily.map((one, index) => (
            <i
              key={index}
              title={`${one.date}：${one.tokens.toLocaleString()}`}
              style={{ height: `${Math.max(2, (one.tokens / peak) * 100)}%` }}
            />
          ))}
        </div>
      </Group>
      {report.bots.length > 0 && (
        <Group title="按 Bot">
          {report.bots.map((one) => (
            <Row
              key={one.id}
              title={nameOf(one.id)}
              note={tokens > 0 && `占 ${Math.round((one.tokens / tokens) * 100)}%`}
            >
              <span className={styles.value}>{fmt(one.tokens)}</span>
            </Row>
          ))}
        </Group>
      )}
      {models.length > 0 && (
        <Group title="按模型">
          {models.map((one) => (
            <Row
              key={one.id}
              title={modelLabel(one.id) || "未标明模型"}
              note={Boolean(one.count) && `${one.count} 次回复`}
            >
              <span className={styles.value}>{fmt(one.tokens)}</span>
            </Row>
          ))}
        </Group>
      )}
    </>
  );
}

function resetText(at: unknown): string | undefined {
  const date = new Date(typeof at === "number" || typeof at === "string" ? at : Number.NaN);
  return Number.isNaN(date.getTime()) ? undefined : `${date.toLocaleString("zh-CN")} 重置`;
}
