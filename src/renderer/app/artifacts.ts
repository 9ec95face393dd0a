import type { Host } from "../../shared/channels.ts";
import { type Artifact, artifactsOf } from "./model/routines.ts";
import { cached, fetchAnew, type Remote, useRemote } from "./surroundings/remote.ts";

type Gateway = Pick<Host, "call">;

const keyFor = (sessionKey: string) => `artifacts:${sessionKey}`;

const read = async ({ call }: Gateway, sessionKey: string): Promise<Artifact[]> =>
  artifactsOf(await call("artifacts.list", { sessionKey, messageRole: "assistant" }));

/** The documents that a Bot made in a session; another value of `anew` reads them again. */
export const useArtifacts = (host: Gateway, sessionKey: string, anew?: unknown): Remote<Artifact[]> =>
  useRemote(keyFor(sessionKey), () => read(host, sessionKey), { anew });

/** The document of that name; the gateway is asked when it isn't known yet. */
export async function artifactNamed(
  host: Gateway,
  sessionKey: string,
  name: string,
): Promise<Artifact | undefined> {
  const key = keyFor(sessionKey);
  const find = (all?: readonly Artifact[]) => all?.find((one) => one.name === name);
  return find(cached<Artifact[]>(key)) ?? find(await fetchAnew(key, () => read(host, sessionKey)));
}
