import type { PlaceStatus } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

/** Where the gateway runs: this Mac or the cloud computer. */
export function createPlace({ scene, flags, clock, push }: Desk, moved: () => void) {
  const moving = flags.has("moving");
  // Only a computer in the cloud has updates of its own.
  const start = flags.get("place") ?? (scene === "update" ? "cloud" : "local");
  let status: PlaceStatus = {
    place: start === "cloud" ? "cloud" : "local",
    installed: true,
    running: !moving,
    awake: false,
    ...(moving && { step: "准备本机网关的程序" }),
  };

  function set(next: PlaceStatus): PlaceStatus {
    status = next;
    push("placeChanged", status);
    return status;
  }

  if (moving)
    clock.after(6000, () => {
      const { step: _, ...settled } = status;
      set({ ...settled, running: true });
    });

  const members: Members<"place" | "usePlace" | "hostAction"> = {
    place: () => status,
    usePlace(place) {
      status = { place, installed: true, running: true, awake: status.awake };
      moved();
      return set(status);
    },
    hostAction: (action) =>
      set(action === "awake" || action === "sleep" ? { ...status, awake: action === "awake" } : status),
  };
  return { members, status: () => status };
}
