/*
 * Finds out whether a gateway lets this computer in, and asks the cloud service to approve a
 * device. Both calls turn the refusals and connection errors they expect into plain outcomes, so a
 * caller branches on a value instead of catching.
 */
import { GatewayClient, type GatewayClientOptions, type GatewayPlatform } from "../../gateway/client.ts";
import { readConnectErrorDetailCode, refusal } from "../../gateway/protocol.ts";
import { type Session, SessionError } from "./session.ts";
import { messageOf } from "./words.ts";

export const refusedText = "连接被拒绝了";

/**
 * Milliseconds for the whole attempt, however many connection errors fall within it.
 */
const patience = 45_000;
const errorsAllowed = 3;

/**
 * The code may come in the error's details or only within its message, so either will do.
 */
const asksForPairing = (error: unknown): boolean =>
  readConnectErrorDetailCode((error as { details?: unknown }).details) === refusal.pairingRequired ||
  messageOf(error).includes(refusal.pairingRequired);

/** One trial connection, closed before the answer: let in, asked to pair first, or what went wrong. */
export async function attempt(
  options: Omit<GatewayClientOptions, "onHelloOk" | "onConnectError" | "onReconnectPaused">,
  platform: GatewayPlatform,
): Promise<"ok" | "pairing" | Error> {
  let client: GatewayClient | undefined;
  let cancel = () => {};
  // Several callbacks may call `done`; the first one settles the promise and the rest have no
  // effect.
  const outcome = await new Promise<"ok" | "pairing" | Error>((done) => {
    let errors = 0;
    cancel = platform.clock.after(patience, () => done(new Error("连接超时")));
    client = new GatewayClient(
      {
        ...options,
        onHelloOk: () => done("ok"),
        onConnectError(error) {
          errors += 1;
          // A wish for pairing ends the attempt at once, while other errors end it only at the
          // third.
          if (asksForPairing(error)) done("pairing");
          else if (errors === errorsAllowed) done(error);
        },
        onReconnectPaused: ({ detailCode, reason }) =>
          done(detailCode === refusal.pairingRequired ? "pairing" : new Error(reason || refusedText)),
      },
      platform,
    );
    client.start();
  });
  // Otherwise the timer would stay pending for the rest of the 45 seconds.
  cancel();
  await client?.stopAndWait();
  return outcome;
}

export type Outcome = "approved" | "later" | "unsupported";

/** Asks the cloud service to vouch for this device. */
export async function approveSelf(session: Session, deviceId: string): Promise<Outcome> {
  if (!session.descriptor || session.descriptor.access === "limited") return "unsupported";
  try {
    const answer = await session.send("/session/pair", { method: "POST", body: { deviceId } });
    return (answer as { approved?: unknown } | null)?.approved === true ? "approved" : "later";
  } catch (error) {
    // These two statuses count as a lasting no; other failures, such as a lost network, may pass.
    const refused = error instanceof SessionError && (error.status === 403 || error.status === 404);
    return refused ? "unsupported" : "later";
  }
}
