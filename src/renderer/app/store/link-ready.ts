import type { LinkState } from "../../../shared/records.ts";
import { staying } from "../chats/link-back.ts";
import type { Core } from "./core.ts";

const longest = 120_000;
const notReady = "Bot 还没准备好，过一会儿再试";

/** For what must not wait for the link: it fails where there is none that could be woken. */
export function refuseOffline({ snapshot }: Core): void {
  const { phase } = snapshot().link;
  if (phase !== "ready" && phase !== "resting") throw new Error("还没连上，连上以后再试");
}

/** Wakes the link where it rests and waits for it; fails in words for the person. */
export async function wakeLink(core: Core): Promise<void> {
  const { phase } = core.snapshot().link;
  if (phase === "ready") return;
  const check = staying(core);
  if (phase !== "connecting") await core.host.reconnect();
  await linkReady(core, ["offline", "unpaired"]);
  check();
}

/** Waits for the link, unless it comes to one of the `hopeless` phases. */
export const linkReady = (core: Core, hopeless: readonly LinkState["phase"][] = []): Promise<void> =>
  new Promise((done, fail) => {
    const end = (then: () => void) => {
      stop();
      cancel();
      then();
    };
    const look = () => {
      const { phase, reason } = core.snapshot().link;
      if (phase === "ready") end(done);
      else if (hopeless.includes(phase)) end(() => fail(new Error(reason || notReady)));
    };
    const stop = core.subscribe(look);
    const cancel = core.clock.after(longest, () => end(() => fail(new Error(notReady))));
    look();
  });
