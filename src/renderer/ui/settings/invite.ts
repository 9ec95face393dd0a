import type { Host } from "../../../shared/channels.ts";
import { addressOf, httpOrigin } from "../../../shared/origins.ts";
import { number, record, string } from "../../../shared/read.ts";
import { parseSetup } from "../../../shared/setup.ts";

/** What lets a phone join. */
interface PairingInvite {
  code: string;
  /** Absent for one that does not end. */
  expiresAt?: number;
}

const nothing = () => undefined;

/** What the densest QR code holds. */
const longest = 2300;

/** What a phone's camera reads: it opens the application there, which joins with the code. */
export const setupLink = (code: string): string => `halvexbot://setup?code=${encodeURIComponent(code)}`;

const fits = (code: string): boolean => setupLink(code).length <= longest;

/** The phone brings the key to the cloud service where the setup leads: that must be the service itself. */
function leadsTo(origin: string, setupCode: string): boolean {
  const gateway = addressOf(parseSetup(setupCode, 0)?.url);
  return gateway !== null && httpOrigin(gateway.href) === origin;
}

/**
 * A code for a device of the person's own; where that can't be made, one that the cloud service has ready. `origin`
 * is where that service stands before the gateway.
 */
export async function makeInvite(
  host: Pick<Host, "call" | "session">,
  origin?: string,
): Promise<PairingInvite> {
  const [setup, grant] = await Promise.all([
    host.call("device.pair.setupCode", { includeQr: false }).catch(nothing),
    host.session("/session/grant", { method: "POST", body: {} }).catch(nothing),
  ]);
  const { setupCode, expiresAtMs } = record(setup);
  const { grant: key, expiresAt } = record(grant);
  const safe = origin === undefined || leadsTo(origin, string(setupCode));
  const own = `hx1:${string(setupCode)}:${string(key)}`;
  if (string(setupCode) && string(key) && fits(own) && safe) {
    const ends = [number(expiresAtMs), number(expiresAt)].filter((end) => end !== undefined);
    return {
      code: own,
      ...(ends.length > 0 && { expiresAt: Math.min(...ends) }),
    };
  }
  const invite = record(await host.session("/session/invite", { method: "POST", body: {} }));
  const code = string(invite.code);
  if (!code || !fits(code)) throw new Error("云端没给出连接码，过一会儿再试");
  return { code, expiresAt: number(invite.expiresAt) };
}
