import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import { type Raw, record } from "../../../shared/read.ts";
import { appOf, type CatalogEntry, type ConnectorAccount, loadDirectory } from "../../app/connectors.ts";
import { makeOnce } from "../../app/see-through.ts";
import { waitForSignIn } from "../../app/sign-ins.ts";

interface Pasted {
  entry: CatalogEntry;
  /** Those that are there. */
  accounts: readonly ConnectorAccount[];
  /** The account that gets another token; a new one otherwise. */
  target?: string;
  values: Readonly<Record<string, string>>;
  /** The servers of the accounts that are there, next to which another one comes. */
  beside: readonly string[];
}

/** Connects an app by what was made on its own pages. */
export async function connectByToken(
  tools: { host: Host; clock: Clock },
  { entry, accounts, target, values, beside }: Pasted,
): Promise<Raw> {
  const { host } = tools;
  const arrived = async () => {
    const known = new Set(accounts.map(({ id }) => id));
    const { connections } = await loadDirectory(host);
    return connections.find((one) => appOf(one) === entry.id && !known.has(one.id));
  };
  const path = `/session/connectors/${encodeURIComponent(target ?? entry.id)}` as const;
  const another = target === undefined && accounts.length > 0;
  const body = { values, ...(another && { another: true as const }) };
  const reply = record(
    await makeOnce<unknown>(
      tools,
      ({ session }) => session(path, { method: "POST", body }),
      target === undefined ? arrived : undefined,
    ),
  );
  if (another && reply.state === "connected") {
    const account = await arrived();
    if (account) waitForSignIn(host, entry.id, account.id, -1, beside);
  }
  return reply;
}
