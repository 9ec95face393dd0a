/*
 * Walks one BrowserSignIn through its life: no known address, a typed one, a second start, then
 * links coming home. The steps build on each other through the stored origin and the pending
 * challenge, so their order matters. A second test pins the form of the match code.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { SealedKeyStore } from "./key-store.ts";
import { BrowserSignIn, matchCode } from "./signin.ts";

test("a sign-in comes home once, and only the one that was begun here", async () => {
  const folder = mkdtempSync(join(tmpdir(), "halvex-signin-"));
  const vault = new SealedKeyStore(folder, { ready: Promise.resolve(), sealing: null });
  const signIn = new BrowserSignIn(vault, {});
  await Promise.resolve();
  expect(await signIn.begin()).toBeNull();
  await expect(signIn.begin("gate")).rejects.toThrow("这不像云电脑的地址");
  const begun = await signIn.begin("gate.example/x", "google");
  const url = new URL(begun?.url ?? "");
  expect([url.origin, url.pathname, [...url.searchParams.keys()]]).toEqual([
    "https://gate.example",
    "/connect/google/start",
    ["from", "challenge", "device", "platform"],
  ]);
  const challenge = url.searchParams.get("challenge") ?? "";
  expect(begun?.code).toBe(matchCode(challenge));
  // The origin typed before was stored, so no address is needed now. This start also replaces the
  // pending challenge, which makes the first one stale.
  expect(new URL((await signIn.begin())?.url ?? "").pathname).toBe("/connect");

  const home = (proof: string) => signIn.accept(`halvexbot://connect?code=hx1%3Aa%2Bb%3Ag${proof}`);
  const current = new URL(signIn.pending?.url ?? "").searchParams.get("challenge");
  expect(() => home(`&challenge=${challenge}`)).toThrow("没有用它");
  expect(home("")).toEqual({ code: "hx1:a+b:g", matched: false });
  expect(home(`&challenge=${current}`)).toEqual({ code: "hx1:a+b:g", matched: true });
  expect(() => home(`&challenge=${current}`)).toThrow("没有用它");
  // A bare code parses as a URL too, but has no code parameter, so it is taken whole.
  expect(signIn.accept("hx1:a:g")).toEqual({ code: "hx1:a:g", matched: false });
  rmSync(folder, { recursive: true });
});

// A remainder of 12610 is padded to 012610 before the space goes in.
test("the match code has six digits, zeros included", () => {
  expect(["abc", ""].map(matchCode)).toEqual(["432 319", "012 610"]);
});
