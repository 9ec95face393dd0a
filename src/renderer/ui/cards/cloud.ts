import type { Host } from "../../../shared/channels.ts";
import { type Grant, readGrant } from "../../../shared/cloud/vault.ts";
import { cloudService } from "../../../shared/defaults.ts";
import { filled, many, needing, record, shape, text } from "../../../shared/read.ts";
import type { BuyCard, SecureCard } from "../../app/model/cards.ts";
import { makeOnce, type OnceOnly } from "../../app/see-through.ts";
import { alone, pageLocks } from "../../app/surroundings/locks.ts";

export type Cloud = Pick<Host, "session">;

/** What the cloud vault holds, without its secrets. */
const readEntry = shape({ id: text, kind: text, label: text, summary: text });

export type VaultEntry = ReturnType<typeof readEntry>;

export async function vaultOf(cloud: Cloud): Promise<VaultEntry[]> {
  const { items } = record(await cloud.session("/session/vault"));
  return many(needing(readEntry, "id"))(items);
}

/** The failure by its reason alone: the card itself says what was asked for. */
export const reasonOf = (error: unknown, otherwise: string): Error =>
  new Error((error instanceof Error && error.message.replace(/^[^：]*：/, "")) || otherwise);

interface Filling {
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

/** What holds already for the purchase that the card asks for. */
export async function purchasesOf(cloud: Cloud, { item, maxTotal }: BuyCard): Promise<Purchase[]> {
  const { grants } = record(await cloud.session("/session/vault/grants"));
  return many(readGrant)(grants).filter(
    (one) => one.status === "active" && one.item === item && one.maxTotal === maxTotal,
  );
}

export type Purchase = Pick<Grant, "id" | "cardLabel">;

/**
 * Lets a routine buy once; fails with the reason when it may not. Where nobody knows what an earlier press has done,
 * what holds now and didn't `before` is the answer to that. The same card may be pressed in several windows, and on
 * several devices: what was allowed there ends, for the thing is to be bought once.
 */
export const allowPurchase = (
  cloud: Cloud,
  card: BuyCard,
  means: { bot: string; card: string; contact?: string },
  before: readonly string[],
  locks = pageLocks,
): Promise<Purchase> =>
  alone(locks, `halvex.buy ${card.item}`, async () => {
    const { routine, item, url, price, maxTotal, currency, until } = card;
    const made = async () => (await purchasesOf(cloud, card)).find(({ id }) => !before.includes(id));
    const earlier = await made();
    if (earlier) return earlier;
    await refusePurchase(cloud, card);
    const terms = { routine, item, url, price, maxTotal, currency, until };
    const body = { ...terms, bot: means.bot, card: means.card, ...filled({ contact: means.contact }) };
    const make = async (door: OnceOnly): Promise<Purchase> => {
      const { ok, grant, reason } = record(
        await door.session("/session/vault/grants", { method: "POST", body }),
      );
      const { id, cardLabel } = record(grant);
      if (ok !== true || !text(id)) throw new Error(text(reason) || "没设成");
      return { id: text(id), cardLabel: text(cardLabel) };
    };
    return makeOnce({ host: cloud }, make, made);
  });

/** Takes back whatever lets a routine buy the thing, on whichever device it was allowed. */
export async function refusePurchase(cloud: Cloud, card: BuyCard): Promise<void> {
  for (const { id } of await purchasesOf(cloud, card))
    await cloud.session(`/session/vault/grants/${encodeURIComponent(id)}`, { method: "DELETE" });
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
