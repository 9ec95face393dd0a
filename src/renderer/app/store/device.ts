import type { Core } from "./core.ts";

const key = "halvex.presence-device";

/** This computer as the gateway's presence and chat state know it; the same in all its windows. */
export function presenceDevice({ storage, uuid }: Pick<Core, "storage" | "uuid">): string {
  const known = storage.getItem(key);
  if (known) return known;
  const made = `mac-${uuid().replaceAll("-", "").slice(0, 20)}`;
  storage.setItem(key, made);
  return made;
}
