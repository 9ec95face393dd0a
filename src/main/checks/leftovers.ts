import { roomsFrom } from "../../renderer/app/model/rooms.ts";
import type { CallGateway } from "../../shared/methods.ts";
import { record, records, string } from "../../shared/read.ts";

/** The gateway gives it to one session of a Bot alone. */
export const ownLabel = "halvex-selftest";

export const ownRooms = { session: "自检群", renamed: "自检群2", talk: "自检小组" };

const isOwn = (session: Readonly<Record<string, unknown>>): boolean => {
  const [room] = roomsFrom([session]);
  return session.label === ownLabel || Object.values(ownRooms).some((name) => name === room?.name);
};

/** Removes the chats of earlier checks that were interrupted: nobody else sees them, or could. */
export async function clearLeftovers(call: CallGateway): Promise<void> {
  for (const search of [ownLabel, "halvex-group"]) {
    const found = await call("sessions.list", { search, limit: 200 }).catch(() => null);
    for (const session of records(record(found).sessions).filter(isOwn))
      await call("sessions.delete", { key: string(session.key), deleteTranscript: true }).catch(() => {});
  }
}
