/*
 * Reads the account's plan out of an answer and says in one line how it stands, with the dates as
 * day texts.
 */
import { type AccountPlan, readAccountPlan } from "../../../shared/cloud/account.ts";
import { record } from "../../../shared/read.ts";
import { dayText } from "../../../shared/times.ts";

/** Nothing when the answer holds no plan. */
export const readPlan = (answer: unknown): AccountPlan | undefined =>
  typeof record(record(answer).plan).id === "string" ? readAccountPlan(answer) : undefined;

/**
 * The order decides: the owner's plan and a trial are settled by their id before the rest is
 * looked at, and a plan that was cancelled names its last day even when a payment is past due.
 */
export function describePlan({ plan, periodEnd, cancelAt, status }: AccountPlan): string {
  if (plan.id === "owner") return "自用，不计费";
  if (plan.id === "trial") return `试用到 ${dayText(periodEnd)}`;
  if (cancelAt) return `${dayText(cancelAt)} 到期，不再续费`;
  return status === "past_due" ? "上次扣款没成功" : `${dayText(periodEnd)} 续费`;
}
