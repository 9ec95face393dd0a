import type { Host } from "../../../shared/channels.ts";
import { number, record, string } from "../../../shared/read.ts";

/** What a phone scans to join. */
export interface PairingInvite {
  code: string;
  /** Absent for one that does not end. */
  expiresAt?: number;
}

const nothing = () => undefined;

/** A code for a device of the person's own; where that can't be made, one that the cloud service has ready. */
export async function makeInvite(host: Pick<Host, "call" | "session">): Promise<PairingInvite> {
  const [setup, grant] = await Promise.all([
    host.call("device.pair.setupCode", { includeQr: false }).catch(nothing),
    host.session("/session/grant", { method: "POST", body: {} }).catch(nothing),
  ]);
  const { setupCode, expiresAtMs } = record(setup);
  const { grant: key, expiresAt } = record(grant);
  if (string(setupCode) && string(key)) {
    const ends = [number(expiresAtMs), number(expiresAt)].filter((end) => end !== undefined);
    return {
      code: `hx1:${string(setupCode)}:${string(key)}`,
      ...(ends.length > 0 && { expiresAt: Math.min(...ends) }),
    };
  }
  const invite = record(await host.session("/session/invite", { method: "POST", body: {} }));
  const code = string(invite.code);
  if (!code) throw new Error("云端没给出连接码，过一会儿再试");
  return { code, expiresAt: number(invite.expiresAt) };
}
