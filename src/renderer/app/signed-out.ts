import type { Host } from "../../shared/channels.ts";
import { many, record, records, shape, string } from "../../shared/read.ts";
import type { ConnectorAccount } from "./connectors.ts";
import { isCut, shownAddress } from "./shown-address.ts";
import { ofGateway } from "./surroundings/gateway.ts";
import { kept } from "./surroundings/kept.ts";
import { readJson } from "./surroundings/surroundings.ts";

const key = "halvex.signed-out";

type Server = Pick<ConnectorAccount, "id" | "name" | "url">;

/** Their whole addresses, which may hold a key, as long as the page lasts. */
const addresses = new Map<string, string>();

ofGateway(() => {
  kept.removeItem(key);
  addresses.clear();
});

/**
 * The person's own servers that were signed out so that somebody could sign in anew. The cloud service knows no more of
 * them until that is done.
 */
export const signedOut = (): Server[] =>
  many(shape({ id: string, name: string, url: string }))(readJson(kept, key));

const others = (id: string) => signedOut().filter((one) => one.id !== id);

export function rememberServer({ id, name, url }: Server): void {
  addresses.set(id, url);
  kept.setItem(key, JSON.stringify([...others(id), { id, name, url: shownAddress(url) }]));
}

/** The whole address of a server of which one is shown. */
export async function addressOf(host: Pick<Host, "session">, { id, url }: Server): Promise<string> {
  if (!isCut(url)) return url;
  const known = addresses.get(id);
  if (known) return known;
  const { connections } = record(await host.session("/session/connectors"));
  const whole = string(records(connections).find((one) => one.id === id)?.url);
  if (!whole) throw new Error("完整的地址没有存在这台电脑上。断开它，再用完整的地址添加一次。");
  return whole;
}

export const forgetServer = (id: string): void => kept.setItem(key, JSON.stringify(others(id)));
