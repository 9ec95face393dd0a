import type { GatewayPlatform } from "../../gateway/client.ts";
import type { GatewaySocket } from "../../gateway/socket.ts";

/** Between one look and the next. */
const pause = 1500;
const patience = 5000;

/**
 * Looks every moment whether a gateway that is gone greets again at one of its addresses, and tells so once. A real
 * attempt comes ever more rarely, for it may renew the sign-in; a look costs nothing but a socket. The answer ends it.
 */
export function awaitGreeting(
  { openSocket, clock }: Pick<GatewayPlatform, "openSocket" | "clock">,
  addresses: readonly string[],
  headers: Record<string, string>,
  greeted: () => void,
): () => void {
  let looks = 0;
  let leave = () => {};
  const rest = () => {
    leave = clock.after(pause, look);
  };

  function look(): void {
    let socket: GatewaySocket | undefined;
    let over = false;
    const end = (next?: () => void) => {
      if (over) return;
      over = true;
      cancel();
      socket?.close(1000, "");
      next?.();
    };
    const cancel = clock.after(patience, () => end(rest));
    leave = () => end();
    try {
      socket = openSocket(addresses[looks++ % addresses.length] ?? "", headers, {
        alive: () => {},
        error: () => {},
        message: () => end(greeted),
        close: () => end(rest),
      });
    } catch {
      end(rest);
    }
  }

  rest();
  return () => leave();
}
