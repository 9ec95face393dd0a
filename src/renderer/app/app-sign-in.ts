import type { Host } from "../../shared/channels.ts";
import { record, string, webAddress } from "../../shared/read.ts";
import { type ConnectorAccount, connected, readDirectory, reasonText } from "./connectors.ts";

/** The longest that a sign-in in the browser is waited for. */
export const WAIT_MS = 600_000;

const every = 2500;

type Cloud = Pick<Host, "session">;

/** Begins a sign-in at an app; answers the page to open and the connection that will hold the account. */
export async function beginSignIn(
  host: Cloud,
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

interface Wait {
  /** When the connection was last checked before the sign-in began. */
  since: number;
  /** The account is there, or the sign-in failed for a reason. */
  onEnd(note: string, account?: ConnectorAccount): void;
}

/** Looks until the connection was checked anew; answers what ends the wait. */
export function awaitSignIn(host: Cloud, id: string, { since, onEnd }: Wait): () => void {
  const began = Date.now();
  let open = true;
  let asking = false;
  const look = async () => {
    if (Date.now() - began > WAIT_MS) {
      end();
      return onEnd("等了十分钟还没授权完，需要的话再点一次。");
    }
    if (asking) return;
    asking = true;
    const answer = await host.session("/session/connectors").catch(() => undefined);
    asking = false;
    const account = readDirectory(answer).connections.find((one) => one.id === id);
    if (!open || !account || account.checkedAt <= since) return;
    end();
    onEnd(
      connected(account)
        ? `连上了${account.account && `：${account.account}`}。Bot 现在就能用。`
        : reasonText(account.reason) || "没连上",
      account,
    );
  };
  const timer = setInterval(() => void look(), every);
  const end = () => {
    open = false;
    clearInterval(timer);
  };
  return end;
}
