/*
 * Checks that `reviveLink` reconnects in the offline phase alone and stops listening once it is
 * ended.
 */
import { expect, test } from "vitest";
import { simulate } from "../../app/store/testing.ts";
import { reviveLink } from "./comeback.ts";

test("a link that is offline, and no other, is asked for again with the network or the person", async () => {
  const { store, asked, setLink } = await simulate().open();
  const page = new EventTarget();
  const end = reviveLink(store, page);
  for (const phase of ["ready", "resting", "offline"] as const) {
    await setLink({ phase });
    page.dispatchEvent(new Event("focus"));
    page.dispatchEvent(new Event("online"));
  }
  // Three phases with two events each make six events, of which the two sent while offline count.
  expect(asked("reconnect")).toHaveLength(2);
  end();
  page.dispatchEvent(new Event("online"));
  expect(asked("reconnect")).toHaveLength(2);
});
