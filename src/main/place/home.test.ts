/*
 * Checks the rule that decides where an account's Bots live, one row for each situation. A row
 * names only the facts that differ from those of an own, known account on a computer that can run
 * a gateway; undefined is expected where nobody can say.
 */
import { expect, test } from "vitest";
import { type Facts, homeOf } from "./home.ts";

const here = { online: false };
const elsewhere = { online: true };

test.each<[string, Partial<Facts>, ReturnType<typeof homeOf>]>([
  ["a new account, which has no gateway yet", { fresh: true }, "local"],
  ["a new account on a computer that can't run one", { fresh: true, possible: false }, undefined],
  ["an account whose Bots run nowhere", { told: here }, "local"],
  ["an account whose Bots run in the cloud or on another Mac", { told: elsewhere }, "cloud"],
  ["an account of which nobody says where its Bots are", { told: null }, undefined],
  ["Bots on a computer that can't run them itself", { possible: false, told: here }, "cloud"],
  [
    "a return to the Bots on this Mac, which the service calls online",
    { before: "local", told: elsewhere },
    "local",
  ],
  [
    "a return to Bots that had moved to the cloud, where they sleep",
    { before: "cloud", told: here },
    "cloud",
  ],
  ["a guest", { own: false, told: here }, "cloud"],
  ["a guest who came by the browser", { own: false, fresh: true }, "cloud"],
  ["a gateway that was joined by its own code", { own: false, possible: false }, "cloud"],
])("where the Bots live: %s", (_, facts, home) => {
  // The row's facts come last and so win: { told: here } alone passes the checks of own, possible
  // and fresh, finds no earlier place, and ends as "local".
  expect(homeOf({ own: true, fresh: false, possible: true, ...facts })).toBe(home);
});
