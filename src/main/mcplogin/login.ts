/*
 * Connects a server of tools by first asking the cloud service how its sign-in goes. The answer
 * may settle the matter, send the person to a page of the cloud's choosing, or call for a sign-in
 * run from this computer. In that last case a plan is fetched and checked, a local listener
 * opened, a client registered, the browser sent off, and the returned code exchanged for tokens,
 * which are passed on to the cloud.
 */
import type { Clock } from "../../shared/clock.ts";
import { productSite } from "../../shared/defaults.ts";
import { number, record, string } from "../../shared/read.ts";
import type { McpLoginInput, McpLoginResult, SessionInit } from "../../shared/records.ts";
import { oneLine } from "../../shared/visible.ts";
import type { Dial } from "../net/dial.ts";
import { unreached } from "../net/error-texts.ts";
import { createHttp } from "../net/http.ts";
import { isInside, openWeb } from "../net/web.ts";
import { authorization, exchange, newProof, readPlan, register } from "./authorize.ts";
import { type Callback, listen } from "./callback.ts";

interface McpLoginTools {
  /** Asks the cloud service. */
  send(path: string, init?: SessionInit): Promise<unknown>;
  /** The host of the cloud service. */
  cloud(): string;
  /** Who is signed in there; another one is never the same. */
  owner(): unknown;
  dial: Dial;
  /** Opens a web page in the person's browser. */
  browse(url: string): Promise<void>;
  clock: Clock;
}

type McpLogin = (input: McpLoginInput) => Promise<McpLoginResult>;

/** Signs in at a server of tools, where it wants that. Two calls for the same server share one sign-in. */
export function createMcpLogin(tools: McpLoginTools): McpLogin {
  // The sign-in started last, while it runs. The page is a function because its address becomes
  // known well after the run has begun.
  let latest: { url: string; run: Promise<McpLoginResult>; page(): string } | undefined;
  return (input) => {
    const url = string(record(input).url).trim();
    const name = string(record(input).name).trim();
    if (latest?.url === url) {
      // Who asks again while the browser is waited for has closed its page.
      const page = latest.page();
      // Failing to open the page again must not disturb the shared run, so that error is dropped.
      if (page) tools.browse(page).catch(() => {});
      return latest.run;
    }
    let page = "";
    const browse = (to: string) => {
      // Noted before the browser is asked, so a later call can try again even if this opening
      // fails.
      page = to;
      return tools.browse(to);
    };
    const run = start({ ...tools, browse }, { url, name });
    const mine = { url, run, page: () => page };
    latest = mine;
    const end = () => {
      // A sign-in for another server may have taken the place meanwhile: if A ends while B runs, B
      // must stay findable.
      if (latest === mine) latest = undefined;
    };
    // Handling both outcomes here keeps this side branch from rejecting by itself; the caller
    // still gets the failure through run.
    run.then(end, end);
    return run;
  };
}

/**
 * The order of the checks decides: an open or connected server needs no browser, and a page counts
 * here just when loopback is not set.
 */
async function start(tools: McpLoginTools, { url, name }: McpLoginInput): Promise<McpLoginResult> {
  const { send, browse } = tools;
  const reply = record(await send("/session/connectors/mcp/start", { method: "POST", body: { url, name } }));
  const about = { id: string(reply.id), name: string(reply.name) || name };
  const account = string(reply.account);
  const page = string(reply.url);
  if (reply.open === true) return { state: "open", ...about, url: page || url };
  if (reply.connected === true) return { state: "connected", ...about, ...(account && { account }) };
  if (page && !reply.loopback) {
    // The address comes from outside and is handed to the system's browser, so a file: address,
    // for one, stops here.
    if (!/^https?:\/\//i.test(page)) throw new Error("云端给的登录地址打不开");
    await browse(page);
    return { state: "waiting", ...about };
  }
  if (!reply.loopback) throw new Error("云端没给出登录办法");
  if (!reply.register)
    throw new Error(`${about.name} 不让自助注册客户端，没法自动登录：${string(reply.reason)}`);
  const plan = await send("/session/connectors/mcp/plan", { method: "POST", body: { url } });
  return signIn(tools, plan, about);
}

/** The whole sign-in on this computer; the tokens go to the cloud service and are kept nowhere here. */
async function signIn(
  { send, cloud, owner, dial, browse, clock }: McpLoginTools,
  answer: unknown,
  { id, name }: { id: string; name: string },
): Promise<McpLoginResult> {
  // Only a cloud service of this network knows servers of this network; any other server leads out of it.
  const near = isInside(cloud());
  // Remembered now and compared once the browser is back, since the person may switch accounts in
  // between.
  const asker = owner();
  const plan = readPlan(answer, near);
  const http = createHttp(near ? dial : openWeb(dial), clock);
  const proof = newProof();
  // Must come before the registration: the port is chosen on listening, and the same redirect goes
  // into the registration, the authorization and the exchange.
  const listener = await listen(clock, proof.state);
  const { redirect } = listener;
  try {
    const client = await register(http, plan, { redirect, site: productSite }).catch((error) => {
      throw new Error(`${name} 连本机回调也不收：${unreached(error)}`);
    });
    if (!client) throw new Error(`${name} 注册客户端时没给 client_id`);
    await browse(authorization(plan, client, proof, redirect));
    const callback = await listener.returned;
    // From here on a browser is waiting for its page, so a failure has to be told there as well as
    // to the caller.
    try {
      const code = codeOf(callback, name);
      // Checked before the exchange, so that no tokens are fetched for one account and stored
      // under another.
      if (owner() !== asker) throw new Error("这台电脑已经退出或换了账号，这次登录没有用上");
      const tokens = await exchange(http, plan, client, { code, redirect, verifier: proof.verifier });
      const kept = record(
        await send(`/session/connectors/${encodeURIComponent(id)}/adopt`, {
          method: "POST",
          body: { url: plan.url, name, client, tokens },
        }),
      );
      // Without a number of tools, both the page and the result leave it out.
      const [count, account] = [number(kept.tools), string(kept.account)];
      callback.answer({
        good: true,
        title: `${name} 连上了`,
        text: `${count === undefined ? "" : `${count} 个工具，`}所有 Bot 现在都能用。可以回到 Halvex Bot 了，这个页面可以关掉。`,
      });
      return {
        state: "connected",
        id,
        name,
        ...(count !== undefined && { tools: count }),
        ...(account && { account }),
      };
    } catch (error) {
      const text = unreached(error);
      callback.answer({ good: false, title: "没连上", text });
      throw new Error(text);
    }
  } finally {
    // Also stops the timer when the sign-in fails early. A page being answered still gets through,
    // because closing the server ends idle connections and lets busy ones finish.
    listener.close();
  }
}

/**
 * An error outranks a code. Its description is shown where there is one, else the bare error, and
 * an empty code counts as none.
 */
function codeOf({ query }: Callback, name: string): string {
  const error = query.get("error");
  if (error === "access_denied") throw new Error("你取消了授权");
  if (error) throw new Error(`${name} 说：${oneLine(query.get("error_description") || error)}`);
  const code = query.get("code");
  if (!code) throw new Error("回调里没有授权码");
  return code;
}
