/*
 * Supplies the demo's vault entries and the one purchase that a Bot may make, with times relative
 * to `now`. The two lists are independent: a grant names its card by label and holds no vault id.
 */
import { day, hour } from "./names.ts";

export interface CloudVaultItem {
  id: string;
  kind: "login" | "card" | "contact";
  label: string;
  site?: string;
  hint?: string;
  /**
   * The line for lists; a login's name is masked here, though `fields` holds it whole.
   */
  summary: string;
  /** Only what may be shown: no password, no whole card number. */
  fields: Record<string, string>;
  createdAt: number;
  updatedAt: number;
  usedAt?: number;
}

export interface PurchaseGrant {
  id: string;
  item: string;
  site: string;
  /**
   * Written out for display, while `maxTotal` is a plain number in `currency`. Below, 41_000
   * leaves 1,200 yen above the price.
   */
  price: string;
  maxTotal: number;
  currency: string;
  until: number;
  cardLabel: string;
  status: "active" | "used" | "revoked" | "expired";
  routine: string;
  createdAt: number;
}

export function demoVault(now: number): CloudVaultItem[] {
  // Spread into each entry, so all share one age; only the login adds a `usedAt`.
  const times = { createdAt: now - day, updatedAt: now - day };
  return [
    {
      id: "v1",
      kind: "login",
      label: "github.com",
      site: "github.com",
      summary: "li•••@mail.example",
      fields: { username: "linxia@mail.example" },
      usedAt: now - hour,
      ...times,
    },
    {
      id: "v2",
      kind: "card",
      label: "工作卡",
      hint: "公司的采购用这张",
      summary: "•••• 4242 · 08/29",
      fields: { holder: "LIN XIA", expiry: "08/29", last4: "4242" },
      ...times,
    },
    {
      id: "v3",
      kind: "contact",
      label: "家里",
      summary: "林夏 · 东京",
      fields: { name: "林夏", phone: "090-1234-5678", city: "东京", line1: "中野区中野 4-1-1" },
      ...times,
    },
  ];
}

/**
 * Ends 20 days after `now`, so the grant is still running whenever the demo opens.
 */
export const demoGrants = (now: number): PurchaseGrant[] => [
  {
    id: "hxdemo1",
    item: "索尼 WH-1000XM6 黑色",
    site: "shop.example",
    price: "¥39,800",
    maxTotal: 41_000,
    currency: "JPY",
    until: now + 20 * day,
    cardLabel: "Visa 主卡",
    status: "active",
    routine: "r-watch",
    createdAt: now - day,
  },
];
