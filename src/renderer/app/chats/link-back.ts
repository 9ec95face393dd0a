import type { Host } from "../../../shared/channels.ts";
import type { LinkState } from "../../../shared/records.ts";

/** What a page's store tells of its gateway. */
export interface Linked {
  host: Pick<Host, "reconnect">;
  /** `gateway` is another one for each gateway. */
  work: { readonly gateway: symbol };
  snapshot(): { link: LinkState };
  subscribe(listener: () => void): () => void;
}

/** For work that takes a while: the answer fails once the gateway was left with which it began. */
export function staying({ work }: Pick<Linked, "work">): () => void {
  const { gateway } = work;
  return () => {
    if (work.gateway !== gateway) throw new Error("Bot 已经换了地方，没有继续");
  };
}

/** Waits for the link as long as it takes; fails once the gateway was left. */
export async function linkBack(page: Linked): Promise<void> {
  const check = staying(page);
  const { gateway } = page.work;
  const there = () => page.snapshot().link.phase === "ready" || page.work.gateway !== gateway;
  if (!there()) {
    if (page.snapshot().link.phase !== "connecting") page.host.reconnect().catch(() => {});
    await new Promise<void>((done) => {
      const stop = page.subscribe(() => {
        if (!there()) return;
        stop();
        done();
      });
    });
  }
  check();
}
