import type { Host } from "../../../shared/channels.ts";
import { readGrant } from "../../../shared/cloud/vault.ts";
import { cloudService } from "../../../shared/defaults.ts";
import { filled, many, needing, record, shape, text } from "../../../shared/read.ts";
import type { BuyCard, SecureCard } from "../../app/model/cards.ts";
import { makeOnce } from "../../app/see-through.ts";

export type Cloud = Pick<Host, "session">;

/** What the cloud vault holds, without its secrets. */
const readEntry = shape({ id: text, kind: text, label: text, summary: text });

export type VaultEntry = ReturnType<typeof readEntry>;

export async function vaultOf(cloud: Cloud): Promise<VaultEntry[]> {
  const { items } = record(await cloud.session("/session/vault"));
  return many(needing(readEntry, "id"))(items);
}

export interface Filling {
  /** The Bot in whose browser the page stands. */
  bot: string;
  values: Record<string, string>;
  /** Keeps the values in the vault too. */
  save: boolean;
}

/** Fills a page of the Bot's browser past the Bot; fails with the reason when that did not happen. */
export async function fillForm(
  cloud: Cloud,
  { site, entry, refs, targetId }: SecureCard,
  { bot, values, save }: Filling,
): Promise<{ saved: boolean; reason: string }> {
  const body = { bot, site, kind: entry, refs, ...filled({ targetId }), values, save };
  const { ok, saved, reason } = record(await cloud.session("/session/vault/form", { method: "POST", body }));
  if (ok !== true) throw new Error(text(reason) || "没填进去");
  return { saved: Boolean(saved), reason: text(reason) };
}

/** Lets a routine buy once; fails with the reason when it may not. */
export async function allowPurchase(
  cloud: Cloud,
  { routine, item, url, price, maxTotal, currency, until }: BuyCard,
  means: { bot: string; card: string; contact?: string },
): Promise<{ id: string; cardLabel: string }> {
  const { bot, card, contact } = means;
  const body = { bot, routine, item, url, price, maxTotal, currency, until, card, ...filled({ contact }) };
  const active = async () =>
    many(readGrant)(record(await cloud.session("/session/vault/grants")).grants).filter(
      (one) => one.status === "active" && one.item === item && one.maxTotal === maxTotal,
    );
  const before = new Set((await active()).map(({ id }) => id));
  const { ok, grant, reason } = record(
    await makeOnce<unknown>(
      { host: cloud },
      ({ session }) => session("/session/vault/grants", { method: "POST", body }),
      async () => {
        const grant = (await active()).find(({ id }) => !before.has(id));
        return grant && { ok: true, grant };
      },
    ),
  );
  const { id, cardLabel } = record(grant);
  if (ok !== true || !text(id)) throw new Error(text(reason) || "没设成");
  return { id: text(id), cardLabel: text(cardLabel) };
}

/** Keeps a token for the Bots' connector of that name; fails with the reason when it was not kept. */
export async function saveSecret(
  cloud: Cloud,
  name: string,
  token: string,
): Promise<{ restarting: boolean }> {
  const { state, reason, restarting } = record(
    await cloud.session(`/session/connectors/${encodeURIComponent(`secret-${name}`)}`, {
      method: "POST",
      body: { values: { token } },
    }),
  );
  if (text(state) && state !== "connected") throw new Error(text(reason) || "没存进去");
  return { restarting: restarting === true };
}

/** Where the cloud service has the picture of a stock. */
export const logoAddress = (symbol: string, market: string): string =>
  `${cloudService}/logo?s=${encodeURIComponent(symbol)}${market && `&m=${encodeURIComponent(market)}`}`;
