/*
 * Checks which connections count for an offered server, after `readDirectory` has read them from
 * raw data.
 */
import { expect, test } from "vitest";
import { readDirectory } from "../../app/connectors.ts";
import { connectionFor } from "./Mcp.tsx";

test("a server counts as connected by its id or by its address", () => {
  const found = (url: string, connection: object) => {
    const { connections } = readDirectory({ connections: [{ state: "connected", ...connection }] });
    return connectionFor({ kind: "mcp", name: "Tasks", url, reason: "" }, connections) !== undefined;
  };
  const url = "https://mcp.tasks.example/sse";
  expect(found(url, { id: "mcp-tasks" })).toBe(true);
  expect(found(url, { id: "other", url })).toBe(true);
  // The same host with another path is no match, while below an address without a path matches one
  // that has it.
  expect(found(url, { id: "other", url: "https://mcp.tasks.example/mcp" })).toBe(false);
  expect(found("https://mcp.tasks.example", { id: "other", url })).toBe(true);
  expect(found(url, { id: "other", url: "not an address" })).toBe(false);
  // A matching id isn't enough: the state has to be connected too.
  expect(found(url, { id: "mcp-tasks", state: "needs_reauth" })).toBe(false);
});
