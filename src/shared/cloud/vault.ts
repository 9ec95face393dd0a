// What the person keeps in the vault, who may buy with it, and the second opinion on a risky call.

import { amount, number, shape, string } from "../read.ts";

type CloudVaultKind = "login" | "card" | "contact";

interface CloudVaultRow {
  id: string;
  kind: CloudVaultKind;
  label: string;
  site?: string;
  summary?: string;
  hint?: string;
  createdAt: number;
  usedAt?: number;
}

/** One purchase that the person allowed. */
export const readGrant = shape({
  id: string,
  item: string,
  site: string,
  price: string,
  maxTotal: amount,
  total: number,
  currency: string,
  cardLabel: string,
  status: (value): "active" | "used" | "revoked" | "expired" =>
    value === "active" || value === "used" || value === "revoked" ? value : "expired",
  usedAt: number,
  until: amount,
});

export type Grant = ReturnType<typeof readGrant>;

export interface VaultPaths {
  "GET /session/vault": () => { items: readonly CloudVaultRow[] };
  "POST /session/vault": (body: {
    kind: CloudVaultKind;
    label: string;
    site?: string;
    values: Readonly<Record<string, string>>;
  }) => void;
  "PATCH /session/vault/:id": (body: {
    label?: string;
    site?: string;
    values?: Readonly<Record<string, string>>;
  }) => void;
  "DELETE /session/vault/:id": () => void;
  /** Fills in a form of the Bot's browser, if its tab is on that site. */
  "POST /session/vault/form": (body: {
    bot: string;
    site: string;
    kind: CloudVaultKind;
    /** Field to element on the page. */
    refs: Readonly<Record<string, string>>;
    targetId?: string;
    values: Readonly<Record<string, string>>;
    save: boolean;
  }) => { ok: boolean; saved?: unknown; reason?: string };
  "GET /session/vault/grants": () => { grants: readonly Grant[] };
  "POST /session/vault/grants": (body: {
    bot: string;
    routine: string;
    item: string;
    url: string;
    price: string;
    maxTotal: number;
    currency: string;
    until: number;
    card: string;
    contact?: string;
  }) => { ok: boolean; grant?: { id: string; cardLabel: string }; reason?: string };
  "DELETE /session/vault/grants/:id": () => void;

  /** The verdict "allow" runs the call without asking the person. */
  "POST /session/review": (body: {
    tool: string;
    command: string;
    title: string;
    access: "write";
    params: unknown;
    rules: unknown;
  }) => { verdict: "allow" | (string & {}); reason?: string };
}
