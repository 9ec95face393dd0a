import { number, type Raw, record, records, string } from "../../../shared/read.ts";
import { modelLabel } from "../../app/model/models.ts";

/** What the Bots used in a time, as the gateway counts it. */
export interface UsageReport {
  messages: number;
  input: number;
  output: number;
  cached: number;
  tokens: number;
  /** In US dollars. */
  cost: number;
  /** Replies whose model has no price. */
  missing: number;
  daily: { date: string; tokens: number }[];
  bots: { id: string; tokens: number }[];
  models: { id: string; tokens: number; count?: number }[];
  /** The limits of the model services themselves. */
  windows: { provider: string; label: string; percent: number; resetAt?: unknown }[];
}

const count = (value: unknown): number => number(value) ?? 0;
const totalOf = ({ totals }: Raw): number => count(record(totals).totalTokens);

/** Reads the gateway's answers on usage and on limits. */
export function parse(usage: unknown, status?: unknown): UsageReport {
  const { totals, aggregates } = record(usage);
  const { input, output, cacheRead, cacheWrite, totalTokens, totalCost, missingCostEntries } = record(totals);
  const { messages, daily, byAgent, byModel } = record(aggregates);
  const models = new Map<string, UsageReport["models"][number]>();
  for (const entry of records(byModel)) {
    const id = string(entry.model) || string(entry.id);
    const key = modelLabel(id) || id;
    const known = models.get(key);
    const replies = number(entry.count);
    models.set(key, {
      id: known?.id ?? id,
      tokens: (known?.tokens ?? 0) + totalOf(entry),
      ...((known?.count ?? replies) !== undefined && { count: (known?.count ?? 0) + (replies ?? 0) }),
    });
  }
  return {
    messages: count(record(messages).total),
    input: count(input),
    output: count(output),
    cached: count(cacheRead) + count(cacheWrite),
    tokens: count(totalTokens),
    cost: count(totalCost),
    missing: count(missingCostEntries),
    daily: records(daily).map(({ date, tokens }) => ({ date: string(date), tokens: count(tokens) })),
    bots: records(byAgent).map((entry) => ({ id: string(entry.agentId), tokens: totalOf(entry) })),
    models: [...models.values()],
    windows: records(record(status).providers).flatMap(({ provider, windows }) =>
      records(windows).map(({ label, usedPercent, resetAt }) => ({
        provider: string(provider),
        label: string(label),
        percent: count(usedPercent),
        resetAt,
      })),
    ),
  };
}

/** A large number in few letters. */
export function fmt(value: number): string {
  if (value >= 1_000_000) return `${(value / 1_000_000).toFixed(1)}M`;
  return value >= 1000 ? `${Math.round(value / 1000)}K` : String(value);
}

export function costText({
  cost,
  tokens,
  missing,
}: Pick<UsageReport, "cost" | "tokens" | "missing">): string {
  if (cost > 0) return `约 $${cost.toFixed(2)}${missing ? `（${missing} 次回复没有价格）` : ""}`;
  return tokens > 0 ? "算不出（模型没有价格）" : "0";
}
