import { expect, test } from "vitest";
import { adoptRights } from "./rights.ts";

test("a new account may do what all others of its app may, no more", async () => {
  const set: unknown[] = [];
  const servers = {
    "google-mail": { reads: "always", writes: "never", tools: { send: "never", read: "ask" } },
    "google-mail-2": { reads: "ask", writes: "never", tools: { send: "never" } },
    "google-drive": {},
  };
  const host = {
    async call(method: string, params: unknown) {
      if (method === "halvex.tools.policy") return { defaults: {}, servers };
      set.push(params);
    },
  } as never;
  await adoptRights(host, { slot: 3 }, Object.keys(servers));
  expect(set).toEqual([
    { server: "google-mail-3", writes: "never" },
    { server: "google-mail-3", tool: "send", tier: "never" },
  ]);
});
