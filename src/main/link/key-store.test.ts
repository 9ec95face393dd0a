/*
 * Checks `SealedKeyStore` against a real file in a temporary folder, along with the identity and
 * token functions that write through it. Opening a second store on the same folder plays the next
 * run of the application, so what it reads can only have come from the file. Sealing given as null
 * plays a system whose key store isn't available.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Sealing } from "../desktop/desktop.ts";
import { deviceHooks, identityOf } from "./identity.ts";
import { SealedKeyStore } from "./key-store.ts";

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-vault-"));
  file = join(folder, "vault.bin");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Hex is enough here: it keeps the device id from showing in the file, and the prefix makes
 * `unseal` throw for content that `seal` didn't produce.
 */
const sealing: Sealing = {
  seal: (text) => Buffer.from(`sealed${Buffer.from(text).toString("hex")}`),
  unseal(sealed) {
    const text = String(sealed);
    if (!text.startsWith("sealed")) throw new Error("wrong key");
    return Buffer.from(text.slice(6), "hex").toString();
  },
};

async function open(seal: Sealing | null) {
  const vault = new SealedKeyStore(folder, { ready: Promise.resolve(), sealing: seal });
  // Even a resolved promise tells its listeners only in a later microtask. This gives the store
  // that turn; without it the first read would throw.
  await Promise.resolve();
  return vault;
}

test("keys outlive the run, sealed as soon as the system can", async () => {
  const vault = await open(null);
  const { deviceId } = identityOf(vault, "identity", "cloud");
  expect(deviceId).toMatch(/^[\da-f]{64}$/);
  expect(identityOf(vault, "nodeIdentity", "cloud").deviceId).not.toBe(deviceId);
  // With no sealing the keys are stored as plain JSON behind this prefix.
  expect(readFileSync(file, "utf8")).toMatch(/^hx0:\{/);

  const later = await open(sealing);
  expect(identityOf(later, "identity", "cloud").deviceId).toBe(deviceId);
  later.write((keys) => ({ ...keys, place: "local" }));
  // The first write in a run that can seal replaces the plain text, so the id is no longer
  // legible.
  expect(readFileSync(file, "utf8")).not.toContain(deviceId);
  expect((await open(sealing)).read()).toEqual(later.read());

  // Given a function, `forget` keeps what that returns; given nothing, it removes the file as
  // well.
  later.forget(({ place }) => ({ place }));
  expect((await open(sealing)).read()).toEqual({ place: "local" });
  later.forget();
  expect([existsSync(file), later.read()]).toEqual([false, {}]);
});

test.each([
  ["cut short", 'hx0:{"gateway":"wss://secret'],
  ["that holds no record", 'hx0:["secret"]'],
  ["that a power failure has left empty", "\0\0\0\0"],
])("a vault %s is set aside, and the log doesn't quote it", async (_, content) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  writeFileSync(file, content);
  const vault = await open(null);
  expect(vault.read()).toEqual({});
  vault.write(() => ({ place: "cloud" }));
  // The new keys have taken over the file's name, and the old content must survive unchanged
  // beside it.
  const [aside = ""] = readdirSync(folder).filter((name) => name.includes(".unreadable-"));
  expect(readFileSync(join(folder, aside), "utf8")).toBe(content);
  expect(warn.mock.calls.join()).toContain("[vault] unreadable, set aside:");
  // Error messages from `JSON.parse` can quote the text they stumbled on, which would carry keys
  // into the log.
  expect(warn.mock.calls.join()).not.toContain("secret");
  warn.mockRestore();
});

test("a key store that doesn't open costs nothing: the file stays, until another run opens it or something new is kept", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  (await open(sealing)).write(() => ({ place: "local" }));
  const sealed = readFileSync(file);
  const vault = await open(null);
  // A sealed file without sealing reads as empty but is reported as "closed", which sets it apart
  // from a vault that holds nothing.
  expect([vault.read(), vault.locked]).toEqual([{}, "closed"]);
  // Forgetting must not delete keys that this run couldn't read.
  vault.forget();
  expect(readFileSync(file)).toEqual(sealed);
  const next = await open(sealing);
  expect([next.read(), next.locked]).toEqual([{ place: "local" }, null]);

  // `expect.fail` throws, so sealing is there but can't open the file: that is "foreign".
  const other = await open({ ...sealing, unseal: () => expect.fail("refused") });
  expect([other.read(), other.locked]).toEqual([{}, "foreign"]);
  // Only now is there something new to keep, so the sealed file moves aside with its bytes intact.
  other.write(() => ({ place: "cloud" }));
  const [aside = ""] = readdirSync(folder).filter((name) => name.includes(".unreadable-"));
  expect(readFileSync(join(folder, aside))).toEqual(sealed);
  vi.restoreAllMocks();
});

test("what is of the wrong type among the keys counts as absent", async () => {
  const vault = await open(null);
  const identity = identityOf(vault, "identity", "cloud");
  // Goes past the store, whose typed `write` wouldn't accept such values.
  const rewrite = (keys: object) => writeFileSync(file, `hx0:${JSON.stringify(keys)}`);
  rewrite({
    identity,
    nodeIdentity: {},
    tokens: 7,
    place: 7,
    gateway: "x",
    cloud: 7,
    descriptor: [],
    local: [],
  });
  expect((await open(null)).read()).toEqual({ identity });
  // An earlier version's keys: the gateway on this computer knows the same device.
  const token = { token: "t", scopes: ["s"] };
  // The "local:" prefix is what shows that the local gateway already knows this device; the entry
  // `x` has no token and is dropped on reading.
  const tokens = { [`local:${identity.deviceId}:operator`]: token, x: {} };
  rewrite({ identity, tokens, gateway: "wss://gate.example" });
  const earlier = await open(null);
  expect(identityOf(earlier, "identity", "local")).toEqual(identity);
  expect(earlier.read().tokens).toEqual({ [`local:${identity.deviceId}:operator`]: token });
});

test("a vault can't be read before the system's key store can", () => {
  const vault = new SealedKeyStore(folder, { ready: Promise.resolve(), sealing });
  // No await comes between making the store and reading it, so it hasn't yet heard that the system
  // is ready.
  expect(() => vault.read()).toThrow("vault read before app is ready");
});

test("a device token changes only while it is the expected one, and each place has its own", async () => {
  const vault = await open(null);
  const cloud = deviceHooks(vault, "identity", "cloud");
  const local = deviceHooks(vault, "identity", "local");
  const entry = { deviceId: "d", role: "operator" } as const;
  const store = (token: string, expectedToken?: string | null) => {
    cloud.storeDeviceAuthToken({ ...entry, token, scopes: [], expectedToken });
    return vault.read().tokens?.["d:operator"]?.token;
  };
  // In turn: "x" is expected but nothing is stored, so nothing changes; null expects no token, and
  // "a" goes in; null again is refused because "a" is there; "b" replaces the expected "a"; with
  // no expectation "c" overwrites whatever is stored.
  expect([store("a", "x"), store("a", null), store("b", null), store("b", "a"), store("c")]).toEqual([
    undefined,
    "a",
    "a",
    "b",
    "c",
  ]);
  expect(local.loadDeviceAuthToken(entry)).toBeNull();
  local.storeDeviceAuthToken({ ...entry, token: "l", scopes: ["s"] });
  // The stored token is "c" by now, so a clearing that expects "b" leaves it alone.
  cloud.clearDeviceAuthToken({ ...entry, expectedToken: "b" });
  expect(cloud.loadDeviceAuthToken(entry)).toEqual({ token: "c", scopes: [] });
  // Without an expected token the entry goes whatever it holds, while the local one for the same
  // device and role stays under its own key.
  cloud.clearDeviceAuthToken(entry);
  expect(vault.read().tokens).toEqual({ "local:d:operator": { token: "l", scopes: ["s"] } });
});
