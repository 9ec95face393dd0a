import { records, string } from "../../shared/read.ts";
import type { ConnectorAccount } from "./connectors.ts";
import { ofGateway } from "./surroundings/gateway.ts";
import { kept } from "./surroundings/kept.ts";
import { readJson } from "./surroundings/surroundings.ts";

const key = "halvex.signed-out";

type Server = Pick<ConnectorAccount, "id" | "name" | "url">;

ofGateway(() => kept.removeItem(key));

/**
 * The person's own servers that were signed out so that somebody could sign in anew. The cloud service knows no more of
 * them until that is done.
 */
export const signedOut = (): Server[] =>
  records(readJson(kept, key)).map(({ id, name, url }) => ({
    id: string(id),
    name: string(name),
    url: string(url),
  }));

const others = (id: string) => signedOut().filter((one) => one.id !== id);

export const rememberServer = ({ id, name, url }: Server): void =>
  kept.setItem(key, JSON.stringify([...others(id), { id, name, url }]));

export const forgetServer = (id: string): void => kept.setItem(key, JSON.stringify(others(id)));
