/*
 * Answers the usage, provider and model calls with fixed figures; only the dates are worked out,
 * back from when the realm began.
 */
import type { Methods, Realm } from "../realm.ts";
import { day } from "../seeds/names.ts";

/** Thousands of tokens for each of the last days, today last. */
const thousands = [40, 90, 60, 120, 30, 0, 10, 160, 210, 140, 90, 180, 240, 130];

/**
 * Equals 812,000 input + 96,400 output + 1,240,000 cache reads, and also the sum of the three Bots
 * below, so these figures must change together.
 */
const totalTokens = 2_148_400;

export function usageMethods({ began }: Realm): Methods {
  // Gives the date in UTC. With 14 amounts, the first asks for 13 days back and the last for 0.
  const dateBefore = (days: number) => new Date(began - days * day).toISOString().slice(0, 10);
  return {
    "sessions.usage": () => ({
      totals: {
        input: 812_000,
        output: 96_400,
        cacheRead: 1_240_000,
        cacheWrite: 0,
        totalTokens,
        totalCost: 0,
        missingCostEntries: 0,
      },
      aggregates: {
        messages: { total: 342 },
        daily: thousands.map((amount, place) => ({
          date: dateBefore(thousands.length - 1 - place),
          tokens: amount * 1000,
        })),
        byAgent: [
          { agentId: "main", totals: { totalTokens: 1_420_000 } },
          { agentId: "digest", totals: { totalTokens: 610_000 } },
          { agentId: "analyst", totals: { totalTokens: 118_400 } },
        ],
        byModel: [{ model: "halvex/deepseek-v4.1-flash", totals: { totalTokens }, count: 342 }],
      },
    }),
    "usage.status": () => ({ providers: [] }),
    "models.list": () => ({
      models: [
        { id: "deepseek-v4.1-flash", name: "DeepSeek V4.1 Flash", provider: "halvex" },
        { id: "deepseek-v4-pro", name: "DeepSeek V4 Pro", provider: "halvex" },
        { id: "kimi-k3", name: "Kimi K3", provider: "halvex" },
      ],
    }),
  };
}
