import { type KeyStorage, write } from "./surroundings.ts";

const key = "halvex.presence-device";

/** The name under which the person's other devices know this one; made once. */
export function presenceDevice({ storage, uuid }: { storage: KeyStorage; uuid(): string }): string {
  const known = storage.getItem(key);
  if (known) return known;
  const device = `mac-${uuid().replaceAll("-", "").slice(0, 20)}`;
  write(storage, key, device);
  return device;
}
