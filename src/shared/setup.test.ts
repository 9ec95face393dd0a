/*
 * Follows setup codes from the raw link or clipboard text to the gateway's address, then checks
 * which addresses may be joined and which cloud origin stands behind them. The time is passed in
 * as a fixed number, so expiry doesn't depend on when the tests run. The last table tests the path
 * check from another module.
 */
import { expect, test } from "vitest";
import { astray } from "./origins.ts";
import { canonical, cloudOrigin, looksLikeCode, parseSetup, peel, secure, unwrap } from "./setup.ts";

const now = 1_000_000;
const json = (payload: unknown) => JSON.stringify(payload);
const base64url = (text: string) => Buffer.from(text).toString("base64url");
/**
 * Runs out exactly at `now` and still counts, because only an earlier time is refused.
 */
const good = json({ url: "wss://gate.example/x", bootstrapToken: "b", expiresAtMs: now });

// The grant is what follows the last colon, so a:b:g parts into a:b and g. With a single colon, or
// HX1 in capitals, the whole text is the setup; a%ZZ can't be decoded and is kept as it came.
test.each([
  ["halvexbot://setup?code=hx1%3Aa%3Ab%3Ag", { setup: "a:b", grant: "g" }],
  ["HALVEXBOT://setup?code= a%ZZ", { setup: "a%ZZ" }],
  ["vezuzido://pair?x=1&code=hx1:s:g&y=2", { setup: "s", grant: "g" }],
  ["hx1::g", { setup: "", grant: "g" }],
  ["hx1:g", { setup: "hx1:g" }],
  ["HX1:s:g", { setup: "HX1:s:g" }],
])("%s is parted into what it carries", (code, parts) => {
  expect(unwrap(code)).toEqual(parts);
});

test.each([
  [good, "wss://gate.example/x"],
  [`  ab-Pair://${base64url(good)}`, "wss://gate.example/x"],
  [
    Buffer.from(json({ host: "主机.example", port: 1, tls: false })).toString("base64"),
    "ws://主机.example:1",
  ],
  [json({ host: "a.example", port: "1", tls: "false" }), "wss://a.example"],
  [json({ url: "wss://a.example", host: "b.example" }), "wss://a.example"],
  [json({ url: 1 }), undefined],
  [json({ url: "wss://a.example", expiresAtMs: now - 1 }), undefined],
  ["[]", undefined],
  ["7", undefined],
  ["null", undefined],
  ["不是连接码", undefined],
])("the setup %s leads to %s", (code, url) => {
  expect(parseSetup(code, now)?.url).toBe(url);
});

test("only codes are offered from the clipboard", () => {
  const offered = [
    `halvexbot://setup?code=${base64url(good)}`,
    "hx1::grant",
    "halvexbot://setup?code=hx1:a:b",
  ];
  // The first two would parse, but outside a link they are not offered; the long one has 8006
  // characters, above the limit of 8000.
  const left = [good, base64url(good), "halvexbot://settings", "hx1:a b:c", `hx1:a:${"b".repeat(8000)}`, ""];
  expect([...offered, ...left].filter((text) => looksLikeCode(text, now))).toEqual(offered);
});

test("a gateway is joined encrypted, or within this computer or its network", () => {
  const fine = [
    "wss://a.example",
    "ws://localhost:1",
    "ws://127.0.0.9",
    "ws://[::1]:1",
    "ws://10.1.2.3",
  ].concat(["ws://172.31.0.1", "ws://192.168.1.20:18800"]);
  // 172.32 lies just past the private range, which ends at 172.31, and 10.1.2.3.example only
  // begins like a private address.
  const refused = [
    "ws://a.example",
    "ws://172.32.0.1",
    "ws://10.1.2.3.example",
    "ws://8.8.8.8",
    "https://a.example",
  ];
  expect([...fine, ...refused, "gate"].filter(secure)).toEqual(fine);
});

// A loopback host gets http unless https or wss was typed; any other host needs a dot, so "gate"
// gives null.
test.each([
  ["wss://gate.example:8443/path?a=b", "https://gate.example:8443"],
  [" gate.example/x ", "https://gate.example"],
  ["wss://cloud.halvex.example", "https://halvex.example"],
  ["localhost:8080", "http://localhost:8080"],
  ["ws://127.0.0.1:9", "http://127.0.0.1:9"],
  ["https://localhost:8080", "https://localhost:8080"],
  ["gate", null],
  ["http://", null],
  ["", null],
])("behind %s stands %s", (typed, origin) => {
  expect(cloudOrigin(typed)).toBe(origin);
});

test("an old name of the cloud service gives way to today's", () => {
  // Port, path and query survive the change of host, and no closing slash appears that the input
  // lacked.
  expect(canonical("wss://cloud.halvex.example:1/a?b=c")).toBe("wss://halvex.example:1/a?b=c");
  expect(canonical("wss://cloud.halvex.example")).toBe("wss://halvex.example");
  expect(canonical("wss://other.example/")).toBe("wss://other.example/");
  expect(peel(" x ")).toBe("x");
});

// An empty, "." or ".." segment leads astray, so a trailing slash does too; an encoded %2F or a
// slash in the query does not.
test.each([
  ["/session/vault/a%2F..%2Fb?x=/", false],
  ["/t/...json", false],
  ["/session/vault/", true],
  ["/session/vault/..", true],
  ["/session/connectors/./start", true],
  ["/session/connectors//adopt?x=1", true],
])("the path %s leads astray: %s", (path, leads) => expect(astray(path)).toBe(leads));
