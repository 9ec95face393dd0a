/*
 * Checks how a pairing code is put together from two answers of a fake host, when the cloud's
 * ready code takes its place, and how small the QR code of a text gets. The fake stands in for
 * both ways of asking, so each test is told apart only by which answers it lists.
 */
import { expect, test } from "vitest";
import { unwrap } from "../../../shared/setup.ts";
import { makeInvite, setupLink } from "./invite.ts";
import { matrix } from "./qr.ts";

const refuse = () => Promise.reject(new Error("没有"));

/**
 * Both ways of asking look the name up in one table. A name that isn't there rejects, which
 * makeInvite swallows for the two parts of its own code, but not for the cloud's code.
 */
function host(answers: Record<string, unknown>) {
  const answer = async (name: string) => (name in answers ? answers[name] : refuse());
  return { call: answer, session: answer } as never;
}

test("a code of the person's own ends with the part that ends first", async () => {
  const setup = { setupCode: "aaa", expiresAtMs: 10 };
  const grant = { grant: "g:1", expiresAt: 3 };
  const both = { "device.pair.setupCode": setup, "/session/grant": grant };
  const invite = await makeInvite(host(both));
  // The ends are 10 and 3, so the earlier one counts: the code is worth nothing once either part
  // has ended.
  expect(invite).toEqual({ code: "hx1:aaa:g:1", expiresAt: 3 });
  // The last colon divides setup from grant, so "aaa:g:1" comes apart as "aaa:g" and "1".
  expect(unwrap(setupLink(invite.code))).toEqual({ setup: "aaa:g", grant: "1" });
  const endless = { "device.pair.setupCode": { setupCode: "aaa" }, "/session/grant": { grant: "g" } };
  expect(await makeInvite(host(endless))).toEqual({ code: "hx1:aaa:g" });
});

test("the key to the cloud service goes into no code that leads elsewhere, or that no picture holds", async () => {
  const setup = (url: string) => ({ setupCode: btoa(JSON.stringify({ url, bootstrapToken: "b" })) });
  const made = async (setup: object) => {
    const answers = { "/session/grant": { grant: "g" }, "/session/invite": { code: "XYZ" } };
    const { code } = await makeInvite(
      host({ ...answers, "device.pair.setupCode": setup }),
      "https://gate.example",
    );
    return code.slice(0, 4);
  };
  expect(await made(setup("wss://gate.example/a"))).toBe("hx1:");
  // The gateway's origin is compared whole, so a host that merely begins with the right name
  // doesn't pass.
  expect(await made(setup("wss://gate.example.evil.example/a"))).toBe("XYZ");
  // 3000 letters grow further in base64 and go past the 2300 characters a link may have.
  expect(await made(setup(`wss://gate.example/${"a".repeat(3000)}`))).toBe("XYZ");
});

test("without one of the parts the cloud's own code serves, and without that there is a sentence", async () => {
  const ready = { "/session/invite": { code: "XYZ", expiresAt: 5 }, "/session/grant": { grant: "g" } };
  // The grant alone makes no code: the setup code was refused, so the ready one is taken with its
  // own end.
  expect(await makeInvite(host(ready))).toEqual({ code: "XYZ", expiresAt: 5 });
  await expect(makeInvite(host({ "/session/invite": {} }))).rejects.toThrow("云端没给出连接码");
  await expect(makeInvite(host({}))).rejects.toThrow("没有");
});

test("a QR code is as small as its text allows", () => {
  // 21 modules a side is the smallest QR code there is. The 20 bytes of the next text no longer
  // fit it at level M and need the second size, 25.
  expect(matrix("hx1").size).toBe(21);
  expect(matrix("hx1:abcdefghijklmnop").size).toBe(25);
});
