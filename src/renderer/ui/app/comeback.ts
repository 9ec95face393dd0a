import type { Store } from "../../app/store/ops.ts";

/** Asks for a lost link again when the network is back, and when the person comes back to the window. */
export function reviveLink({ host, snapshot }: Store, page: EventTarget = window): () => void {
  const revive = () => {
    if (snapshot().link.phase === "offline") host.reconnect().catch(() => {});
  };
  for (const name of ["online", "focus"]) page.addEventListener(name, revive);
  return () => {
    for (const name of ["online", "focus"]) page.removeEventListener(name, revive);
  };
}
