import { useState } from "react";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { fmt, parse, type UsageReport } from "../../../src/renderer/ui/entry/usage.ts";
import { Choice, Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { number } from "../../../src/shared/read.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Settings.module.css";

const ranges = [
  { value: "7d", label: "最近 7 天" },
  { value: "30d", label: "最近 30 天" },
  { value: "90d", label: "最近 90 天" },
] as const;

function priceOf({ cost, tokens, missing }: UsageReport): string {
  if (cost > 0) return `约 $${cost.toFixed(2)}${missing ? `（${missing} 次回复没有价格）` : ""}`;
  return tokens > 0 ? "算不出来：用的模型没有价格表" : "0";
}

/** What all Bots have used. */
export function Usage() {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const [range, setRange] = useState<(typeof ranges)[number]["value"]>("30d");

  const { data: report, error } = useRemote(
    ready ? `usage ${range}` : undefined,
    async () => {
      const [usage, status] = await Promise.all([
        host.call("sessions.usage", { agentScope: "all", range, mode: "gateway", limit: 1 }),
        host.call("usage.status").catch(() => undefined),
      ]);
      return parse(usage, status);
    },
    { keep: true },
  );

  return (
    <>
      <div className={styles.buttons}>
        <Choice
          label="时间范围"
          value={range}
          options={ranges}
          onChange={(value) => setRange(value as typeof range)}
        />
      </div>
      {error && (
        <Group title="没读到">
          <Row title={error} />
        </Group>
      )}
      {report ? (
        <Report report={report} />
      ) : (
        !error && <p className={styles.wait}>{ready ? "正在读取…" : "连上云电脑后才能看用量。"}</p>
      )}
    </>
  );
}

function Report({ report }: { report: UsageReport }) {
  const { messages, tokens, cached, input, output, daily, bots, models, windows } = report;
  const [names] = useStore((state) => state.bots);
  const most = Math.max(1, ...daily.map((day) => day.tokens));
  const nameOf = (id: string) => names.find((bot) => bot.id.toLowerCase() === id.toLowerCase())?.name ?? id;
  return (
    <>
      {windows.length > 0 && (
        <Group title="额度" note="服务商报的用量，按它自己的周期重置。">
          {windows.map(({ provider, label, percent, resetAt }, index) => (
            <Row
              key={index}
              title={[provider, label].filter(Boolean).join(" · ")}
              note={
                number(resetAt) !== undefined &&
                `重置时间 ${new Date(number(resetAt)!).toLocaleString("zh-CN")}`
              }
            >
              <span className={styles.meter}>
                <i style={{ width: `${Math.min(100, percent)}%` }} />
              </span>
              {Math.round(percent)}%
            </Row>
          ))}
        </Group>
      )}
      <div className={styles.tiles}>
        <div className={styles.tile}>
          <b>{messages.toLocaleString("zh-CN")}</b>
          <span>条消息</span>
        </div>
        <div className={styles.tile}>
          <b>{fmt(tokens)}</b>
          <span>Token</span>
        </div>
        <div className={styles.tile}>
          <b>{fmt(cached)}</b>
          <span>命中缓存</span>
        </div>
      </div>
      <Group
        title="每天"
        note={`输入 ${fmt(input)} · 输出 ${fmt(output)} · 按价格估算 ${priceOf(report)}（不是账单）`}
      >
        <div className={styles.bars} role="img" aria-label="每天的 Token 用量">
          {daily.map((day) => (
            <i
              key={day.date}
              title={`${day.date}：${day.tokens.toLocaleString("zh-CN")}`}
              style={{ height: `${Math.max(2, (100 * day.tokens) / most)}%` }}
            />
          ))}
        </div>
      </Group>
      {bots.length > 0 && (
        <Group title="按 Bot">
          {bots.map((bot) => (
            <Row
              key={bot.id}
              title={nameOf(bot.id)}
              note={tokens > 0 && `${Math.round((100 * bot.tokens) / tokens)}%`}
            >
              {fmt(bot.tokens)}
            </Row>
          ))}
        </Group>
      )}
      {models.length > 0 && (
        <Group title="按模型">
          {models.map((model) => (
            <Row
              key={model.id}
              title={model.id || "没标模型"}
              note={model.count ? `${model.count} 次回复` : undefined}
            >
              {fmt(model.tokens)}
            </Row>
          ))}
        </Group>
      )}
    </>
  );
}
