/*
 * Keeps the vault's items and the purchase grants in two lists held by one closure, and answers
 * the routes that read and change them. What a person enters passes through shown before it is
 * stored, on creation and on change alike, so a login's password or a card's full number doesn't
 * reach the list. The review route keeps no state: it matches the words of a step against a
 * pattern and answers "ask" or "allow".
 */
import { filled, numeric, type Raw, record, worded } from "../../../../shared/read.ts";
import type { Realm } from "../realm.ts";
import { type CloudVaultItem, demoGrants, demoVault, type PurchaseGrant } from "../seeds/vault.ts";
import { Refusal, type Routes } from "./routes.ts";

/** What is worth a question before it happens. */
const risky = /删|发送|付款|公开|delete|remove|send|publish|\brm\b/i;

const kinds = new Set<unknown>(["login", "card", "contact"]);

/** What may be shown of the values that a person put in; the rest is forgotten at once. */
function shown(kind: CloudVaultItem["kind"], values: Raw): Pick<CloudVaultItem, "summary" | "fields"> {
  const value = (name: string) => worded(values[name]);
  if (kind === "login") {
    const username = value("username");
    const domain = username.includes("@") ? username.slice(username.indexOf("@")) : "";
    return { summary: `${username.slice(0, 2)}•••${domain}`, fields: { username } };
  }
  if (kind === "card") {
    // A stored card has last4 but no number, so a change that leaves the number out falls back to
    // the digits already kept.
    const last4 = value("number").slice(-4) || value("last4");
    const expiry = value("expiry");
    return { summary: `•••• ${last4} · ${expiry}`, fields: { holder: value("holder"), expiry, last4 } };
  }
  // A contact keeps every value it is given, unlike the two kinds above, which pick theirs by
  // name.
  const fields = Object.fromEntries(Object.keys(values).map((name) => [name, value(name)]));
  return { summary: [fields.name, fields.city].filter(Boolean).join(" · "), fields };
}

export function vaultRoutes({ clock, began }: Realm): Routes {
  let items = demoVault(began);
  let grants: PurchaseGrant[] = demoGrants(began);

  const itemOf = (id: unknown): CloudVaultItem => {
    const item = items.find((one) => one.id === id);
    if (!item) throw new Refusal(404, "这一条已经删掉了");
    return item;
  };

  return {
    "GET /session/vault": () => ({ items }),

    "POST /session/vault"({ body }) {
      // This check is what makes the cast on the next line hold, as the body may carry anything.
      if (!kinds.has(body.kind)) throw new Refusal(400, "不认识这种信息");
      const kind = body.kind as CloudVaultItem["kind"];
      const now = clock.now();
      const item: CloudVaultItem = {
        id: `v${now.toString(36)}`,
        kind,
        label: worded(body.label) || worded(body.site) || "未命名",
        ...filled({ site: worded(body.site), hint: worded(body.hint) }),
        ...shown(kind, record(body.values)),
        createdAt: now,
        updatedAt: now,
      };
      items = [item, ...items];
      return { ok: true, item };
    },

    "PATCH /session/vault/:id"({ id, body }) {
      const before = itemOf(id);
      // The new values are laid over the stored fields and go through shown again, so the summary
      // follows the change. The kind comes from the stored item and can't be changed here.
      const item: CloudVaultItem = {
        ...before,
        ...filled({ label: worded(body.label), site: worded(body.site), hint: worded(body.hint) }),
        ...shown(before.kind, { ...before.fields, ...record(body.values) }),
        updatedAt: clock.now(),
      };
      // Compares by identity, which works because itemOf returns the very object that is in the
      // list.
      items = items.map((one) => (one === before ? item : one));
      return { ok: true, item };
    },

    "DELETE /session/vault/:id"({ id }) {
      items = items.filter((one) => one.id !== id);
      return { ok: true };
    },

    "POST /session/vault/form": ({ body }) => ({
      ok: true,
      filled: ["用户名", "密码"],
      page: "github.com",
      ...(body.save !== undefined && body.save !== false && { saved: { id: "v1" } }),
    }),

    "POST /session/review": ({ body: { title, command, params } }) =>
      risky.test(`${title} ${command} ${params}`)
        ? { verdict: "ask", reason: "这一步做了就收不回来" }
        : { verdict: "allow" },

    "GET /session/vault/grants": () => ({ grants }),

    "POST /session/vault/grants"({ body }) {
      const url = worded(body.url);
      // Has to come before the grant is built, where new URL would throw a plain error instead of
      // a Refusal.
      if (!URL.canParse(url)) throw new Refusal(400, "商品的网址不对");
      const now = clock.now();
      const grant: PurchaseGrant = {
        ...(body as Raw & Pick<PurchaseGrant, "item" | "price" | "currency" | "routine">),
        maxTotal: numeric(body.maxTotal) ?? 0,
        until: numeric(body.until) ?? now,
        id: `g${now.toString(36)}`,
        site: new URL(url).hostname.replace(/^www\./, ""),
        cardLabel: items.find(({ id }) => id === body.card)?.label ?? "卡",
        status: "active",
        createdAt: now,
      };
      grants = [...grants, grant];
      return { ok: true, grant };
    },

    "DELETE /session/vault/grants/:id"({ id }) {
      // A revoked grant stays in the list with its new status, whereas a deleted vault item is
      // gone.
      grants = grants.map((grant) => (grant.id === id ? { ...grant, status: "revoked" } : grant));
      return { ok: true };
    },
  };
}
