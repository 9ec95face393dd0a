import { type AccountPlan, readAccountPlan } from "../../../shared/cloud/account.ts";
import { record } from "../../../shared/read.ts";

/** Nothing when the answer holds no plan. */
export const readPlan = (answer: unknown): AccountPlan | undefined =>
  typeof record(record(answer).plan).id === "string" ? readAccountPlan(answer) : undefined;

export const day = (at: number): string =>
  new Date(at).toLocaleDateString("zh-CN", { month: "long", day: "numeric" });

export function describePlan({ plan, periodEnd, cancelAt, status }: AccountPlan): string {
  if (plan.id === "owner") return "自用，不计费";
  if (plan.id === "trial") return `试用到 ${day(periodEnd)}`;
  if (cancelAt) return `${day(cancelAt)} 到期，不再续费`;
  return status === "past_due" ? "上次扣款没成功" : `${day(periodEnd)} 续费`;
}
