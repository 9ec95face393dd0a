/*
 * Rebuilds createHost from its source text and runs it against a recording bridge, to show that it
 * needs only its arguments.
 */
import { expect, test } from "vitest";
import { channels, listeners } from "./channels.ts";
import { createHost } from "./host.ts";

test("the host's source text works alone and carries every member in its order", async () => {
  const asked: unknown[] = [];
  // A function made this way sees globals but no imports or module constants, so a helper used
  // inside createHost would fail here.
  const alone = new Function(`return (${createHost.toString()})`)() as typeof createHost;
  const host = alone("probe", channels, listeners, {
    invoke: async (channel, args) => {
      asked.push([channel, args]);
      return "answer";
    },
    subscribe: (channel) => () => asked.push(channel),
  });
  const members = Object.keys(host);
  expect(members).toHaveLength(75);
  expect([members[0], members[25], members[73]]).toEqual(["kind", "onApproval", "onUpdate"]);
  expect(await host.call("cron.remove", { id: "a" })).toBe("answer");
  host.onOpen(() => {})();
  expect(asked).toEqual([["halvex:call", ["cron.remove", { id: "a" }]], "halvex:open"]);
});
