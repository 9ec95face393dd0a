import { useEffect, useSyncExternalStore } from "react";
import type { Host } from "../../shared/channels.ts";
import { wait } from "../../shared/clock.ts";
import { amount, many, record, shape, string, texts, webAddress } from "../../shared/read.ts";
import { type ConnectorAccount, connected, loadDirectory, loadServers, reasonText } from "./connectors.ts";
import { adoptRights } from "./rights.ts";
import { ofGateway, signInsKey } from "./surroundings/gateway.ts";
import { kept } from "./surroundings/kept.ts";
import { fetchAnew } from "./surroundings/remote.ts";
import { createSignal, readJson, thisPage, write } from "./surroundings/surroundings.ts";

/** The longest that a sign-in in the browser is waited for. */
const longest = 600_000;
const lookEvery = 2500;

const readSignIn = shape({
  /** The app, or the server of the person's own. */
  app: string,
  /** The connection that will hold the account. */
  id: string,
  /** When that was last checked before. */
  since: amount,
  began: amount,
  /** The servers of the app's other accounts, where this one is new. */
  beside: (raw: unknown): readonly string[] => texts(raw),
});

type SignIn = ReturnType<typeof readSignIn>;

export interface SignIns {
  /** Whether one is under way. */
  waits(app: string): boolean;
  /** How the last one ended; empty until then. */
  ended(app: string): string;
  /** Waits for one that has begun in the browser, wherever the person looks meanwhile. */
  wait(app: string, id: string, since?: number, beside?: readonly string[]): void;
  cancel(app: string): void;
}

/** Begins a sign-in at an app; answers the page to open and the connection that will hold the account. */
export async function beginSignIn(
  host: Pick<Host, "session">,
  id: string,
  another: boolean,
): Promise<{ url: string; waited: string }> {
  const reply = record(
    await host.session(`/session/connectors/${encodeURIComponent(id)}/start`, {
      method: "POST",
      body: another ? { another: true } : {},
    }),
  );
  const url = string(reply.url);
  if (!webAddress(url, url.length)) throw new Error("云端没给出授权地址");
  return { url, waited: string(reply.id) || id };
}

const late = ({ began }: SignIn): boolean => thisPage.clock.now() - began > longest;

/** Tells how a sign-in ended once the new account may do what the others may; nothing while that can't be set yet. */
async function arrive(host: Host, account: ConnectorAccount, one: SignIn): Promise<string> {
  if (!connected(account)) return reasonText(account.reason) || "没连上";
  const on = `连上了${account.account && `：${account.account}`}。`;
  return adoptRights(host, account, one.beside).then(
    () => `${on}Bot 现在就能用。`,
    // The new account may have the gateway start anew.
    () => (late(one) ? `${on}但原来账号的权限没能用到它上面，在「Bot 用它时」里看一下。` : ""),
  );
}

interface Table {
  all: readonly SignIn[];
  ends: Readonly<Record<string, string>>;
}

const none: Table = { all: [], ends: {} };
let table = none;
const signal = createSignal();

function change(next: Partial<Table>): void {
  table = { ...table, ...next };
  signal.tell();
}

ofGateway(() => {
  kept.removeItem(signInsKey);
  change(none);
});

const keptOnes = (): SignIn[] => many(readSignIn)(readJson(kept, signInsKey));

/** Keeps those under way for the next window. Other windows have theirs beside them. */
function keep(next: (all: SignIn[]) => SignIn[]): void {
  const all = next(keptOnes());
  if (all.length > 0) write(kept, signInsKey, JSON.stringify(all));
  else kept.removeItem(signInsKey);
}

/** Takes one out that has ended, or that the person gave up. */
function drop(one: SignIn, end?: string): void {
  keep((all) => all.filter(({ app, began }) => app !== one.app || began !== one.began));
  change({
    all: table.all.filter((other) => other !== one),
    ...(end !== undefined && { ends: { ...table.ends, [one.app]: end } }),
  });
}

const isOpen = (one: SignIn): boolean => table.all.includes(one);

/** Looks until the connection was checked anew, whatever the person does meanwhile. */
async function follow(host: Host, one: SignIn): Promise<void> {
  const { clock } = thisPage;
  let end = "";
  while (isOpen(one) && !end) {
    await wait(clock, lookEvery);
    if (!isOpen(one)) return;
    const known = await fetchAnew("connectors", () => loadDirectory(host)).catch(() => undefined);
    const account = known?.connections.find(({ id }) => id === one.id);
    if (account && account.checkedAt > one.since) end = await arrive(host, account, one);
    else if (late(one)) end = "等了十分钟还没授权完，需要的话再点一次。";
  }
  if (!isOpen(one)) return;
  drop(one, end);
  void fetchAnew("mcp", () => loadServers(host)).catch(() => {});
}

/** Follows a sign-in that has begun in the browser to its end. */
export function waitForSignIn(
  host: Host,
  app: string,
  id: string,
  since = 0,
  beside: readonly string[] = [],
): void {
  const one = { app, id, since, beside, began: thisPage.clock.now() };
  const withIt = (all: readonly SignIn[]) => [...all.filter((other) => other.app !== app), one];
  keep(withIt);
  change({ all: withIt(table.all), ends: { ...table.ends, [app]: "" } });
  void follow(host, one);
}

/** The window in which they began has ended: the new accounts are still to get the rights of the others. */
export function goOnSigningIn(host: Host): void {
  const left = keptOnes();
  change({ all: left });
  for (const one of left) void follow(host, one);
}

/** The sign-ins that go on in the browser, and how the last ones ended. */
export function useSignIns(host: Host): SignIns {
  const { all, ends } = useSyncExternalStore(signal.subscribe, () => table);
  // It was there to be read.
  useEffect(() => () => change({ ends: {} }), []);
  return {
    waits: (app) => all.some((one) => one.app === app),
    ended: (app) => ends[app] ?? "",
    wait: (...signIn) => waitForSignIn(host, ...signIn),
    cancel(app) {
      for (const one of table.all) if (one.app === app) drop(one);
    },
  };
}
