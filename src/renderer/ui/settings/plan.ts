import { number, record, string } from "../../../shared/read.ts";

/** The account's plan, as the cloud service tells it. */
export interface AccountPlan {
  plan: { id: string; name: string; priceUsd: number };
  managed: boolean;
  status: string;
  periodEnd: number;
  cancelAt?: number;
  credits?: { used: number; weekly: number; extra: number; extraExpiresAt?: number; useExtra: boolean };
  percent: number;
  resetsAt: number;
  blocked: boolean;
  billingUrl: string;
  usage: { requests: number; computeHours: number };
}

/** Nothing when the answer holds no plan. */
export function readPlan(answer: unknown): AccountPlan | undefined {
  const { plan, credits, usage, ...rest } = record(answer);
  const { id, name, priceUsd } = record(plan);
  if (typeof id !== "string") return undefined;
  const { used, weekly, extra, extraExpiresAt, useExtra } = record(credits);
  const { requests, computeHours } = record(usage);
  const billingUrl = string(rest.billingUrl);
  return {
    plan: { id, name: string(name), priceUsd: number(priceUsd) ?? 0 },
    managed: rest.managed === true,
    status: string(rest.status),
    periodEnd: number(rest.periodEnd) ?? 0,
    cancelAt: number(rest.cancelAt),
    ...(credits
      ? {
          credits: {
            used: number(used) ?? 0,
            weekly: number(weekly) ?? 0,
            extra: number(extra) ?? 0,
            extraExpiresAt: number(extraExpiresAt),
            useExtra: useExtra === true,
          },
        }
      : {}),
    percent: number(rest.percent) ?? 0,
    resetsAt: number(rest.resetsAt) ?? 0,
    blocked: Boolean(rest.blocked),
    billingUrl: /^https?:\/\//i.test(billingUrl) ? billingUrl : "",
    usage: { requests: number(requests) ?? 0, computeHours: number(computeHours) ?? 0 },
  };
}

export const day = (at: number): string =>
  new Date(at).toLocaleDateString("zh-CN", { month: "long", day: "numeric" });

export function describePlan({ plan, periodEnd, cancelAt, status }: AccountPlan): string {
  if (plan.id === "owner") return "自用，不计费";
  if (plan.id === "trial") return `试用到 ${day(periodEnd)}`;
  if (cancelAt) return `${day(cancelAt)} 到期，不再续费`;
  return status === "past_due" ? "上次扣款没成功" : `${day(periodEnd)} 续费`;
}
