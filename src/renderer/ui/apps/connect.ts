import type { Host } from "../../../shared/channels.ts";
import { type Raw, record } from "../../../shared/read.ts";
import { appOf, type CatalogEntry, type ConnectorAccount, loadDirectory } from "../../app/connectors.ts";

interface Pasted {
  entry: CatalogEntry;
  /** Those that are there. */
  accounts: readonly ConnectorAccount[];
  /** The account that gets another token; a new one otherwise. */
  target?: string;
  values: Readonly<Record<string, string>>;
  /** There are others already. */
  another: boolean;
}

/** Connects an app by what was made on its own pages. */
export async function connectByToken(
  host: Host,
  { entry, accounts, target, values, another }: Pasted,
): Promise<Raw> {
  const arrived = async () => {
    const known = new Set(accounts.map(({ id }) => id));
    const { connections } = await loadDirectory(host).catch(() => ({ connections: [] }));
    return connections.find((one) => appOf(one) === entry.id && !known.has(one.id));
  };
  const path = `/session/connectors/${encodeURIComponent(target ?? entry.id)}` as const;
  const body = { values, ...(another && { another: true as const }) };
  return record(
    await host.session(path, { method: "POST", body }).catch(async (error) => {
      // Only the answer may have been lost: another try would connect the account twice.
      const made = target === undefined && (await arrived());
      if (!made) throw error;
      return made;
    }),
  );
}
