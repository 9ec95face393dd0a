import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import { number, record, records, text } from "../../../shared/read.ts";
import type { MentionTarget } from "../../app/model/draft.ts";
import { ofGateway } from "../../app/surroundings/gateway.ts";

/** An outside app that the person has connected. */
export type AppTarget = Extract<MentionTarget, { kind: "app" }>;

type Cloud = Pick<Host, "session">;

const freshMs = 60_000;

let last: { apps: readonly AppTarget[]; at: number } | undefined;
let asking: Promise<readonly AppTarget[]> | undefined;
ofGateway(() => {
  last = undefined;
  asking = undefined;
});

/** The connector directory's answer as the apps that a text can name. */
export function appsOf(answer: unknown): AppTarget[] {
  const { catalog, connections } = record(answer);
  const names = new Map(records(catalog).map(({ id, name }) => [text(id), text(name)]));
  return records(connections).flatMap(({ id: raw, name, kind, state, ...account }) => {
    const id = text(raw);
    if (!id || kind === "secret" || id.startsWith("secret-")) return [];
    const who = text(account.label) || text(account.account) || `第 ${number(account.slot) ?? 1} 个账号`;
    const app = text(account.app) || id;
    return { kind: "app", id, app, name: names.get(id) || text(name) || id, state: text(state), who };
  });
}

/** The apps that are connected; none while nobody can tell. Asked for at most once a minute. */
function connectedApps(host: Cloud): Promise<readonly AppTarget[]> {
  if (last && Date.now() - last.at < freshMs) return Promise.resolve(last.apps);
  if (asking) return asking;
  const ask = async (): Promise<readonly AppTarget[]> => {
    const answer = await host.session("/session/connectors").catch(() => undefined);
    const apps = appsOf(answer);
    // The gateway may have been left meanwhile.
    if (asking !== asked) return apps;
    if (answer !== undefined) last = { apps, at: Date.now() };
    asking = undefined;
    return apps;
  };
  const asked = ask();
  asking = asked;
  return asked;
}

const noApps: readonly AppTarget[] = [];

/** The apps as they are known, and asked for anew while `ready`. */
export function useApps(host: Cloud, ready: boolean): readonly AppTarget[] {
  const [apps, setApps] = useState(last?.apps ?? noApps);
  useEffect(() => {
    if (!ready) return;
    let gone = false;
    connectedApps(host).then((found) => !gone && setApps(found));
    return () => {
      gone = true;
    };
  }, [host, ready]);
  return apps;
}
