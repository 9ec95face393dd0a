/*
 * Seeds the registered machines and the plan with its usage, with times reckoned from the `now`
 * passed in.
 */
import { cloudService } from "../../../../shared/defaults.ts";
import { day, names, second } from "./names.ts";

export const machines = (now: number) => [
  {
    machineId: "m1",
    label: names.mac,
    kind: "mac",
    registeredAt: now - 20 * day,
    lastHeartbeatAt: now - 30 * second,
    connected: true,
  },
  {
    machineId: "m2",
    label: "iPhone",
    kind: "ios",
    registeredAt: now - 3 * day,
    lastHeartbeatAt: now - day,
    connected: false,
  },
];

/**
 * The figures must be kept in step by hand: `percent` 37 is `used` 925 out of `weekly` 2500, and
 * the period spans 12 + 18 = 30 days.
 */
export const accountPlan = (now: number) => ({
  plan: { id: "plus", name: "Plus", priceUsd: 20, cloud: false },
  status: "active",
  periodStart: now - 12 * day,
  periodEnd: now + 18 * day,
  cancelAt: null,
  percent: 37,
  resetsAt: now + 3 * day,
  blocked: null,
  managed: true,
  credits: {
    weekly: 2500,
    used: 925,
    extra: 4200,
    extraExpiresAt: now + 300 * day,
    useExtra: true,
  },
  usage: { computeHours: 0, modelUsd: 0.93, requests: 184, tokens: { input: 0, cached: 0, output: 0 } },
  billingUrl: `${cloudService}/connect/billing`,
});
