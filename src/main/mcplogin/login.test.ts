/*
 * Runs createMcpLogin against a real HTTP server on the loopback address, with the cloud service
 * and the browser replaced by functions. What the server and the cloud are asked goes into one
 * list in order, and the visit function of a test plays the person who comes back to the callback.
 * One test follows a whole sign-in, one the proof key, a table the ways to fail, and the last the
 * time limit, by a clock that moves when told to.
 */
import { createHash } from "node:crypto";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test } from "vitest";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { dialer } from "../net/dial.ts";
import { createMcpLogin } from "./login.ts";

const servers: Server[] = [];
// Splice empties the list while handing out its servers, so none is closed again after the next
// test.
afterEach(() => {
  for (const server of servers.splice(0)) server.close();
});

/** A server that signs people in, the cloud service beside it, and a browser that does as the test says. */
async function surroundings(
  visit: (page: URL, callback: URL) => Promise<unknown>,
  more: {
    /**
     * Takes the place of the whole answer to start, unlike plan, which is laid over the usual one
     * key by key.
     */
    start?: object;
    plan?: object;
    cloud?: string;
    /**
     * Used up one by one: the sign-in asks for the owner when it begins and again before the
     * exchange, so two different names stand for a change of account.
     */
    owners?: string[];
    register?: object;
    token?: object;
  } = {},
) {
  const asked: [string, unknown][] = [];
  const server = createServer(async (request, response) => {
    let body = "";
    for await (const chunk of request) body += chunk;
    const path = request.url!;
    // Any page in the browser may knock, also before the sign-in has begun.
    if (path === "/register") await fetch(JSON.parse(body).redirect_uris[0]);
    // The token request comes as a form, the registration as JSON.
    asked.push([path, path === "/token" ? Object.fromEntries(new URLSearchParams(body)) : JSON.parse(body)]);
    const answers: Record<string, object> = {
      "/register": more.register ?? { client_id: "c1" },
      "/token": more.token ?? { access_token: "secret", refresh_token: "more" },
    };
    // The status stays 200 even for an answer without a token, hence "HTTP 200" in one of the
    // expected messages.
    response.end(JSON.stringify(answers[path]));
  });
  servers.push(server);
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const home = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const clock = heldClock(0);
  const opened: string[] = [];
  const login = createMcpLogin({
    clock,
    cloud: () => more.cloud ?? "127.0.0.1",
    // Without a list this gives undefined each time, which counts as the same owner.
    owner: () => more.owners?.shift(),
    dial: dialer(async () => "DIRECT"),
    async send(path, init) {
      asked.push([path, init?.body]);
      if (path.endsWith("/start"))
        return more.start ?? { id: "mcp/1", name: "Linear", loopback: true, register: true };
      if (path.endsWith("/plan"))
        return {
          url: "https://mcp.example/mcp",
          register: `${home}/register`,
          authorize: `${home}/authorize?client_id=theirs`,
          token: `${home}/token`,
          scopes: ["read", "write"],
          ...more.plan,
        };
      // Whatever is neither start nor plan is the handing over of the tokens.
      return { tools: 3, account: "me@a.example" };
    },
    async browse(url) {
      opened.push(url);
      const page = new URL(url);
      const back = page.searchParams.get("redirect_uri");
      // Not awaited: the callback page is answered after browse has returned and the tokens are
      // handed over, so waiting here for the visit would block the sign-in for good.
      if (back) void visit(page, new URL(back));
    },
  });
  return { login, asked, opened, clock };
}

/**
 * The spaces around the address are there to be trimmed.
 */
const input = { url: " https://mcp.example/mcp ", name: "" };

test("a sign-in on this computer hands its tokens to the cloud, and to nobody else", async () => {
  const pages: [number, string][] = [];
  const get = async (url: URL | string) => {
    const answer = await fetch(url);
    pages.push([answer.status, await answer.text()]);
  };
  const { login, asked } = await surroundings(async (page, callback) => {
    // Six requests in all: two wrong paths, a missing state, a wrong state, and the right one
    // twice at once. None of the first four may end the wait.
    await get(new URL("/elsewhere", callback));
    await get(`${callback.origin}//`);
    await get(callback); // without a state
    callback.searchParams.set("state", "wrong");
    await get(callback);
    callback.searchParams.set("state", page.searchParams.get("state")!);
    callback.searchParams.set("code", "42");
    await Promise.all([get(callback), get(callback)]);
  });
  // The same address under another name joins the first run, so both get the very same result
  // object.
  const [first, second] = [login(input), login({ ...input, name: "again" })];
  expect(await first).toEqual({
    state: "connected",
    id: "mcp/1",
    name: "Linear",
    tools: 3,
    account: "me@a.example",
  });
  expect(await second).toBe(await first);
  // The login can resolve before the browser has read its last pages.
  await expect.poll(() => pages.length).toBe(6);
  expect(pages.map(([status]) => status)).toEqual([404, 404, 400, 400, 200, 200]);
  expect(pages[4]![1]).toContain("3 个工具，所有 Bot 现在都能用");

  // The order is start, plan, register, token, adopt, so the last three stand at 2, 3 and 4.
  const [registration, form, [path, kept]] = [asked[2]![1], asked[3]![1], asked[4]!];
  expect(registration).toMatchObject({ scope: "read write", token_endpoint_auth_method: "none" });
  expect(form).toMatchObject({ code: "42", client_id: "c1", grant_type: "authorization_code" });
  expect(path).toBe("/session/connectors/mcp%2F1/adopt");
  expect(kept).toMatchObject({ client: { id: "c1" }, tokens: { access_token: "secret" } });
});

test("the browser is sent with the challenge of the secret that the exchange proves", async () => {
  const { login, asked, opened } = await surroundings(async (page, callback) => {
    callback.search = String(new URLSearchParams({ state: page.searchParams.get("state")!, code: "1" }));
    await fetch(callback);
  });
  await login(input);
  const sent = new URL(opened[0]!).searchParams;
  const form = asked.find(([path]) => path === "/token")![1] as { code_verifier: string };
  // The verifier is first seen in the exchange; its SHA-256 in base64url must be the challenge
  // that the browser carried earlier.
  expect(createHash("sha256").update(form.code_verifier).digest("base64url")).toBe(
    sent.get("code_challenge"),
  );
  // The authorize address already brings client_id=theirs, which must be replaced and not joined
  // by a second value.
  expect(sent.getAll("client_id")).toEqual(["c1"]);
});

const come = (query: Record<string, string>) => async (page: URL, callback: URL) => {
  callback.search = String(new URLSearchParams({ state: page.searchParams.get("state")!, ...query }));
  await fetch(callback);
};
/**
 * A browser that opens the page and does nothing, for sign-ins that fail earlier or wait in vain.
 */
const quiet = async () => {};

// Each reason need be just a part of the message. With the cloud at cloud.example the loopback
// addresses of the plan are refused, and a token of 2 ** 20 characters passes the size limit as
// soon as its JSON is wrapped around it.
test.each<[string, Parameters<typeof surroundings>]>([
  ["你取消了授权", [come({ error: "access_denied" })]],
  ["Linear 说：closed", [come({ error: "server_error", error_description: "closed" })]],
  ["回调里没有授权码", [come({})]],
  ["已经退出或换了账号", [come({ code: "1" }), { owners: ["me", "somebody else"] }]],
  ["换令牌失败（HTTP 200）", [come({ code: "1" }), { token: {} }]],
  ["Linear 注册客户端时没给 client_id", [quiet, { register: {} }]],
  ["云端没给出登录办法", [quiet, { start: {} }]],
  ["不让自助注册客户端，没法自动登录：太旧", [quiet, { start: { loopback: true, reason: "太旧" } }]],
  ["登录地址不安全，没有继续", [quiet, { plan: { token: "http://a.example/token" } }]],
  ["登录地址不安全，没有继续", [quiet, { plan: { token: "https://elsewhere.example/token" } }]],
  ["登录地址不安全，没有继续", [quiet, { plan: { register: "https://elsewhere.example/register" } }]],
  ["登录地址不安全，没有继续", [quiet, { cloud: "cloud.example" }]],
  ["回答太长了", [come({ code: "1" }), { token: { access_token: "x".repeat(2 ** 20) } }]],
  ["云端给的登录地址打不开", [quiet, { start: { url: "file:///etc/passwd" } }]],
])("says why it failed: %s", async (reason, setting) => {
  const { login } = await surroundings(...setting);
  await expect(login(input)).rejects.toThrow(reason);
});

test("a browser that never comes back is given up", async () => {
  const { login, clock, opened } = await surroundings(quiet);
  const run = login(input);
  // Once the page is opened the time limit is already running, so the clock may be moved.
  await expect.poll(() => opened.length).toBe(1);
  // Its page was closed, and is wanted again.
  void login(input).catch(() => {});
  // The second call opens the page again before it returns, so there is nothing to wait for.
  expect(opened[1]).toBe(opened[0]);
  clock.pass(600_000);
  await expect(run).rejects.toThrow("等了十分钟还没在浏览器里登录完");
});
