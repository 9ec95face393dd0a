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

test("a gateway that keeps no rights has none to give, and one that is out of reach may have", async () => {
  const adopt = (problem: string) => {
    const host = { call: () => Promise.reject(new Error(problem)) } as never;
    return adoptRights(host, { slot: 2 }, ["google-mail"]);
  };
  await adopt("unknown method: halvex.tools.policy");
  await expect(adopt("断线了")).rejects.toThrow("断线了");
});
