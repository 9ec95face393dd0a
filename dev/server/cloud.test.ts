/*
 * Follows the cloud's sign-in from the outside: codes, sessions, pairing, renewal and the page
 * shown in the browser. The tests talk HTTP through `ask` and try the gateway's own connection
 * with `tryOnce`, while the server's switches bring about expiry, sleep, lost addresses and
 * removal. The steps within a test depend on their order, as a device has to knock before it can
 * be paired and a grant is spent by its first use.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { refusal } from "../../src/gateway/protocol.ts";
import { createDevice, tryOnce } from "./probe.ts";
import { type GatewayServer, startServer } from "./server.ts";
import { checkCode } from "./signin.ts";

let server: GatewayServer;
// Each test gets a fresh server, because the switches leave it expired, unreachable or forgotten.
beforeEach(async () => {
  server = await startServer({ fallback: true });
});
afterEach(() => server.stop());

/**
 * What a session answers with. `headers` go along with every later request, and `refresh` outlives
 * them and gets new ones.
 */
interface Descriptor {
  baseUrl: string;
  fallbackUrl: string;
  headers: Record<string, string>;
  refresh: string;
  access?: string;
}

/**
 * Sends a POST when there is a body and a GET when there is none. `base` lets the same request go
 * to the fallback address.
 */
async function ask(path: string, body?: unknown, headers: Record<string, string> = {}, base = server.url) {
  const answer = await fetch(base + path, {
    method: body === undefined ? "GET" : "POST",
    headers,
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  const text = await answer.text();
  // Refusals come as plain text, so only an answer that begins like an object or array is parsed.
  return { status: answer.status, body: /^[{[]/.test(text) ? JSON.parse(text) : text };
}

/**
 * A code is a prefix, the setup and the grant, joined by colons. Base64url contains no colon, so
 * splitting there can't cut the setup apart.
 */
const split = (code: string) => {
  const [, setup = "", grant] = code.split(":");
  return { ...JSON.parse(Buffer.from(setup, "base64url").toString()), grant };
};

test("a grant opens one session, which vouches for its device and can be renewed", async () => {
  const device = createDevice();
  const { url, bootstrapToken, grant } = split(server.switches.code());
  const { body: session } = (await ask("/session", { grant })) as { body: Descriptor };
  expect((await ask("/session", { grant })).status).toBe(401);

  // The setup code alone admits nobody, but this attempt leaves the knock that the pairing below
  // settles.
  expect(await tryOnce(url, device, { bootstrapToken })).toBe(refusal.pairingRequired);
  const { deviceId } = device.identity;
  // Without the session's headers nobody can vouch, even for a device that waits.
  expect((await ask("/session/pair", { deviceId })).status).toBe(401);
  expect((await ask("/session/pair", { deviceId }, session.headers)).body).toEqual({ approved: true });
  expect(await tryOnce(url, device, { bootstrapToken, edgeAuthHeaders: session.headers })).toBeNull();

  server.switches.expire({ sessions: true });
  expect((await ask("/session/status", undefined, session.headers)).status).toBe(401);
  // The expired ticket is turned away with an HTTP status, before the gateway could answer with a
  // refusal of its own.
  expect(await tryOnce(url, device, { edgeAuthHeaders: session.headers })).toContain("401");
  // The refresh value still counts after the headers have expired.
  const { body: renewed } = (await ask("/session", { refresh: session.refresh })) as { body: Descriptor };
  server.switches.sleep();
  expect((await ask("/session/status", undefined, renewed.headers)).body.runState).toBe("asleep");
  // Warmed before the first address goes away, so that the fallback can show the computer running
  // again.
  await ask("/session/warm", {}, renewed.headers);

  server.switches.unreachable({ endpoint: 0 });
  await expect(ask("/session/status", undefined, renewed.headers)).rejects.toThrow();
  const elsewhere = await ask("/session/status", undefined, renewed.headers, renewed.fallbackUrl);
  expect(elsewhere.body.runState).toBe("running");
  // A removed session answers 410 and not 401, so that a client can tell that signing in again
  // with what it holds won't help.
  server.switches.forget();
  expect((await ask("/session/status", undefined, renewed.headers, renewed.fallbackUrl)).status).toBe(410);
});

test("a member joins as a member and can't vouch for devices", async () => {
  const { url, bootstrapToken, grant } = split(server.switches.code({ access: "limited" }));
  const { body: session } = (await ask("/session", { grant })) as { body: Descriptor };
  expect(session.access).toBe("limited");
  const device = createDevice();
  // These are all the scopes that limited access allows; `operator.admin` is missing.
  const scopes = ["operator.read", "operator.write", "operator.approvals", "operator.questions"];
  // Only the knock matters here, so the result is not checked.
  await tryOnce(url, device, { bootstrapToken, scopes });
  const refused = await ask("/session/pair", { deviceId: device.identity.deviceId }, session.headers);
  expect(refused).toMatchObject({ status: 403, body: expect.stringContaining("member") });
  server.switches.approve();
  // Once approved, the device is known by its key and needs no code. The default scopes in the
  // next line go beyond a member's and are refused.
  expect(await tryOnce(url, device, { scopes })).toBeNull();
  expect(await tryOnce(url, device)).toBe(refusal.scopeRefused);
});

test("a Bot's web page opens in any browser at the address in its list", async () => {
  const { body: session } = await ask("/session", { grant: split(server.switches.code()).grant });
  const { body } = await ask("/session/pages", undefined, session.headers);
  for (const { url } of body.pages)
    expect((await ask("", undefined, {}, url)).body).toContain("<!doctype html>");
});

test("the browser sign-in shows the check code and comes home with a code that counts", async () => {
  // The code is two groups of three digits, and a leading zero is kept.
  expect([checkCode("abc"), checkCode("")]).toEqual(["432 319", "012 610"]);
  // The device's name carries markup, to show that the page does not pass it on as HTML.
  const query = new URLSearchParams({
    from: "app",
    challenge: "abc",
    device: "<b>我的 Mac</b>",
    platform: "macOS",
  });
  const { body: page } = (await ask(`/connect/google/start?${query}`)) as { body: string };
  expect(page).toContain("432 319");
  expect(page).not.toContain("<b>");
  const ticket = /name="ticket" value="(.+?)"/.exec(page)?.[1] ?? "";
  // Redirects are left alone because this one leads to the app's own scheme, which `fetch` can't
  // open.
  const agree = (value: string) =>
    fetch(`${server.url}/connect`, {
      method: "POST",
      body: new URLSearchParams({ ticket: value }),
      redirect: "manual",
    });
  const home = new URL((await agree(ticket)).headers.get("location") ?? "");
  // The scheme comes with its colon and the host without slashes, hence "halvexbot:connect".
  expect(home.protocol + home.host).toBe("halvexbot:connect");
  expect(home.searchParams.get("challenge")).toBe("abc");
  const { grant } = split(home.searchParams.get("code") ?? "");
  expect((await ask("/session", { grant })).status).toBe(200);
  // A ticket that was agreed to once is spent.
  expect((await agree(ticket)).status).toBe(400);
});
