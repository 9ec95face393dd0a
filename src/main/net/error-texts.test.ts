/*
 * Pins the texts that people read when a connection fails, and that rewording changes an error's
 * message in place.
 */
import { expect, test } from "vitest";
import { plain, unbranded } from "./error-texts.ts";

test.each([
  ["getaddrinfo EAI_AGAIN gate.example", "连不上云端，检查一下网络"],
  ["Unexpected server response: 502", "云端返回 502"],
  ["VezuZido says no to vezuzido", "Halvex Bot says no to vezuzido"],
])("a join that failed with %s says %s", (message, told) => {
  expect(plain(new Error(message))).toBe(told);
});

test("a Mac that can't reach the person's own network leads to where that is allowed", () => {
  const far = new Error("connect EHOSTUNREACH 203.0.113.5:443");
  const near = new Error("connect EHOSTUNREACH 192.168.1.5:18789 - Local (0.0.0.0:0)");
  expect(plain(near, "darwin")).toMatch(/^找不到 192\.168\.1\.5。.*本地网络/);
  // Both conditions count: on Linux, or for a public address on a Mac, EHOSTUNREACH falls through
  // to the general network text.
  expect([plain(near, "linux"), plain(far, "darwin")]).toEqual(Array(2).fill("连不上云端，检查一下网络"));
});

test("an error keeps what it is when it is worded for people", () => {
  const error = Object.assign(new Error("VezuZido: VENDORA_API_KEY"), { details: { code: "x" } });
  expect(unbranded(error)).toBe(error);
  expect(error.message).toBe("Halvex Bot: MODEL_API_KEY");
  // Only an Error is reworded; a bare string comes back as it was.
  expect(unbranded("VezuZido")).toBe("VezuZido");
});
