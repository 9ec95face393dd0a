/*
 * Runs `accountOf` over pairs of addresses: the descriptor's host names the account only where it
 * belongs to the gateway's own site, and otherwise the gateway's host does.
 */
import { expect, test } from "vitest";
import { accountOf } from "./connection-keys.ts";

test.each([
  ["wss://gate.home.example", "https://gate.home.example", "gate.home.example"],
  ["wss://join.home.example", "https://gate.home.example", "gate.home.example"],
  ["wss://elsewhere.example", "https://gate.home.example", "elsewhere.example"],
  ["ws://127.0.0.1:2000", "http://127.0.0.1:1000", "127.0.0.1:2000"],
  ["wss://gate.home.example", undefined, "gate.home.example"],
])("a session from %s that leads to %s is the account %s", (gateway, baseUrl, account) => {
  // With no base URL the descriptor is left out altogether.
  const descriptor = baseUrl === undefined ? undefined : { baseUrl, headers: {}, receivedAt: 0 };
  expect(accountOf({ gateway, ...(descriptor && { descriptor }) })).toBe(account);
});
