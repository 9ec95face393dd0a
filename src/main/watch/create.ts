/*
 * Connects a `Watch` to the gateway that is joined at the moment, local or remote, by giving it
 * ways to ask, to find an address and to open a socket.
 */
import type { WatchEvent } from "../../shared/records.ts";
import { systemClock } from "../clock.ts";
import type { Connection } from "../link/connection.ts";
import type { ReachableGateway } from "../link/local-answers.ts";
import { webSocket } from "../net/socket.ts";
import { Watch } from "./watch.ts";

const mostBytes = 8 * 1024 * 1024;

/** Watches the browser of the gateway that is joined, wherever it runs. */
export function createWatch(
  { link, dial }: Pick<Connection, "link" | "dial">,
  local: Pick<ReachableGateway, "socket">,
  emit: (event: WatchEvent) => void,
): Watch {
  return new Watch({
    call: (method, params) => link.call(method, params),
    // Evaluated anew at each opening, so a retry follows a changed link. Null, without a session
    // or endpoint, ends the view with a reason.
    session() {
      if (link.place === "local") return { address: local.socket, headers: async () => ({}) };
      const { session } = link;
      const address = session?.endpoints()[0];
      return session && address ? { address, headers: () => session.headers("chat", false) } : null;
    },
    openSocket: (address, headers) => webSocket(dial, address, { headers, maxPayload: mostBytes }),
    emit,
    clock: systemClock,
  });
}
