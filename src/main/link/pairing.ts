import { GatewayClient, type GatewayPlatform } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";
import { readConnectErrorDetailCode, refusal } from "../../gateway/protocol.ts";
import { wait } from "../../shared/clock.ts";
import { canonical, parseSetup, type SetupInfo, secure, unwrap } from "../../shared/setup.ts";
import { messageOf } from "../net/error-texts.ts";
import { type Session, SessionError } from "./session.ts";

export const refusedText = "连接被拒绝了";

const attemptLasts = 45_000;
const errorsAllowed = 3;
const pairingLasts = 600_000;
/** So long the cloud service may take to vouch for this computer before the person hears of it. */
const patience = 30_000;
const pauses = { vouched: 2_000, unvouched: 3_000, troubled: 5_000 };

/** What a code invites to. */
interface Invitation {
  /** The gateway's WebSocket address. */
  gateway: string;
  /** Opens an account of the cloud service. */
  grant?: string;
  /** Lets this computer into a gateway; without it only an account is opened. */
  setup?: SetupInfo;
}

/** Reads a code; a grant alone belongs to the cloud service at this origin. Fails in words for people. */
export function readInvitation(code: string, now: number, cloud: string): Invitation {
  const { setup: text, grant } = unwrap(code);
  if (!text && grant) return { gateway: cloud.replace(/^http/, "ws"), grant };
  const setup = parseSetup(text, now);
  if (!setup) throw new Error("连接码不对，请回到连接页重新点一次");
  const gateway = canonical(setup.url);
  if (!secure(gateway)) throw new Error("连接码的地址不安全");
  return { gateway, setup, ...(grant && { grant }) };
}

const asksForPairing = (error: unknown): boolean =>
  readConnectErrorDetailCode((error as { details?: unknown }).details) === refusal.pairingRequired ||
  messageOf(error).includes(refusal.pairingRequired);

/** One trial connection, closed before the answer: let in, asked to pair first, or what went wrong. */
async function attempt(
  options: ConnectOptions,
  platform: GatewayPlatform,
): Promise<"ok" | "pairing" | Error> {
  let client: GatewayClient | undefined;
  let cancel = () => {};
  const outcome = await new Promise<"ok" | "pairing" | Error>((done) => {
    let errors = 0;
    cancel = platform.clock.after(attemptLasts, () => done(new Error("连接超时")));
    client = new GatewayClient(
      {
        ...options,
        onHelloOk: () => done("ok"),
        onConnectError(error) {
          errors += 1;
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
  cancel();
  await client?.stopAndWait();
  return outcome;
}

type Outcome = "approved" | "later" | "unsupported";

/** Asks the cloud service to vouch for this device. */
export async function approveSelf(session: Session, deviceId: string): Promise<Outcome> {
  if (!session.descriptor || session.descriptor.access === "limited") return "unsupported";
  try {
    const answer = await session.send("/session/pair", { method: "POST", body: { deviceId } });
    return (answer as { approved?: unknown } | null)?.approved === true ? "approved" : "later";
  } catch (error) {
    const refused = error instanceof SessionError && (error.status === 403 || error.status === 404);
    return refused ? "unsupported" : "later";
  }
}

interface PairingSetting {
  session: Session;
  setup: SetupInfo;
  deviceId: string;
  /** The gateway was asked in an earlier run of the application. */
  again: boolean;
  platform: GatewayPlatform;
  /** How to connect with the setup's credentials. */
  options(): Promise<ConnectOptions>;
  /** Nothing newer took the place of this pairing. */
  current(): boolean;
  /** Tells that the gateway's owner is being asked, or yet the cloud service. */
  waiting(on: "owner" | "cloud"): void;
}

/** Asks the gateway until it lets this computer in. False when no longer current; fails with the reason. */
export async function pairWith(setting: PairingSetting): Promise<boolean> {
  const { session, setup, deviceId, again, platform, options, current, waiting } = setting;
  const { clock } = platform;
  const began = clock.now();
  const { expiresAtMs = 0 } = setup;
  // Somebody may have allowed it while the application was closed, and there may be no network yet.
  const deadline = again || !expiresAtMs ? Math.max(expiresAtMs, began + pairingLasts) : expiresAtMs;
  let vouched = true;
  let asked = again;
  while (current()) {
    const result = await attempt(await options(), platform);
    if (!current()) return false;
    if (result === "ok") return true;
    if (clock.now() > deadline) throw new Error("连接码过期了，请回到连接页刷新一下再点");
    if (result !== "pairing") {
      if (!asked) throw result;
      await wait(clock, pauses.troubled);
      continue;
    }
    asked = true;
    const outcome: Outcome = vouched ? await approveSelf(session, deviceId) : "unsupported";
    if (!current()) return false;
    if (outcome === "approved") continue;
    vouched = outcome === "later";
    waiting(vouched && clock.now() - began < patience ? "cloud" : "owner");
    await wait(clock, vouched ? pauses.vouched : pauses.unvouched);
  }
  return false;
}
