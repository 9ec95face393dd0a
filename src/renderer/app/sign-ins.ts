import { useCallback, useEffect, useRef, useState } from "react";
import type { Host } from "../../shared/channels.ts";
import { record, string, webAddress } from "../../shared/read.ts";
import { type ConnectorAccount, connected, reasonText } from "./connectors.ts";
import type { Directory } from "./directory.ts";
import { adoptRights } from "./rights.ts";

/** The longest that a sign-in in the browser is waited for. */
const longest = 600_000;
const lookEvery = 2500;

interface SignIn {
  /** The app, or the server of the person's own. */
  app: string;
  /** The connection that will hold the account. */
  id: string;
  /** When that was last checked before. */
  since: number;
  began: number;
  /** The servers of the app's other accounts, where this one is new. */
  beside: readonly string[];
}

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

/** Tells how a sign-in ended once the new account may do what the others may. */
async function arrive(host: Host, account: ConnectorAccount, { beside }: SignIn): Promise<string> {
  if (!connected(account)) return reasonText(account.reason) || "没连上";
  const on = `连上了${account.account && `：${account.account}`}。`;
  return adoptRights(host, account, beside).then(
    () => `${on}Bot 现在就能用。`,
    () => `${on}但原来账号的权限没能用到它上面，在「Bot 用它时」里看一下。`,
  );
}

/** The sign-ins that go on in the browser; the directory is read again until each has ended. */
export function useSignIns(host: Host, { known, reload }: Directory): SignIns {
  const [all, setAll] = useState<readonly SignIn[]>([]);
  const [ends, setEnds] = useState<Readonly<Record<string, string>>>({});
  const waiting = all.length > 0;
  const ended = useRef(new Set<SignIn>());

  useEffect(() => {
    if (!waiting) return;
    const timer = setInterval(reload, lookEvery);
    return () => clearInterval(timer);
  }, [waiting, reload]);

  useEffect(() => {
    for (const one of all) {
      const account = known?.connections.find(({ id }) => id === one.id);
      const there = account && account.checkedAt > one.since;
      if (ended.current.has(one) || (!there && Date.now() - one.began < longest)) continue;
      ended.current.add(one);
      const end = there ? arrive(host, account, one) : "等了十分钟还没授权完，需要的话再点一次。";
      void Promise.resolve(end).then((text) => {
        setEnds((now) => ({ ...now, [one.app]: text }));
        setAll((now) => now.filter((other) => other !== one));
      });
    }
  }, [host, all, known]);

  const cancel = useCallback((app: string) => setAll((now) => now.filter((one) => one.app !== app)), []);
  return {
    waits: (app) => all.some((one) => one.app === app),
    ended: (app) => ends[app] ?? "",
    wait(app, id, since = 0, beside = []) {
      setEnds((now) => ({ ...now, [app]: "" }));
      setAll((now) => [
        ...now.filter((one) => one.app !== app),
        { app, id, since, began: Date.now(), beside },
      ]);
    },
    cancel,
  };
}
