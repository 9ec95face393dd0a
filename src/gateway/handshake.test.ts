/*
 * Runs `introduce` with stub hooks and compares the credential it sends and the text it signs. The
 * signing stub hands its text back, so the signature in the result can be read field by field.
 */
import { expect, test } from "vitest";
import type { ConnectOptions, DeviceAuthToken } from "./connect.ts";
import { introduce } from "./handshake.ts";

const stored = { token: "kept", scopes: ["read"] };

// The last column is the middle of the signed text: scopes, time and token. The third row offers
// the setup code yet signs `read`, because stored scopes count even when the stored token is not
// the one offered. The time is 5 throughout: the challenge has no timestamp, so the clock is
// asked.
test.each<[string, Partial<ConnectOptions>, DeviceAuthToken | null, unknown, string]>([
  ["a first time", {}, null, undefined, "admin,read|5|"],
  ["a device that is known", {}, stored, { deviceToken: "kept" }, "read|5|kept"],
  [
    "a device that was let in by its code, which it still offers",
    { bootstrapToken: "code", preferBootstrapToken: true },
    stored,
    { bootstrapToken: "code" },
    "read|5|code",
  ],
])("%s signs for the rights that it has", async (_, more, token, auth, signed) => {
  const { params } = await introduce(
    {
      url: "",
      clientName: "phone",
      clientDisplayName: "",
      clientVersion: "1",
      platform: "",
      deviceFamily: "",
      mode: "ui",
      role: "operator",
      scopes: ["admin", "read"],
      preferStoredScopes: true,
      caps: [],
      minProtocol: 4,
      maxProtocol: 4,
      hostDeps: {
        loadOrCreateDeviceIdentity: () => ({ deviceId: "d", publicKeyPem: "", privateKeyPem: "" }),
        signDevicePayload: (_, text) => text,
        publicKeyRawBase64UrlFromPem: (key) => key,
        loadDeviceAuthToken: () => token,
        storeDeviceAuthToken() {},
        clearDeviceAuthToken() {},
      },
      ...more,
    },
    { nonce: "n" },
    { now: () => 5, after: () => () => {} },
  );
  expect(params).toMatchObject({ auth, device: { signature: `v2|d|phone|ui|operator|${signed}|n` } });
});
