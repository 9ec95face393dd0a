import { join } from "node:path";
import type { Clock } from "../../shared/clock.ts";
import type { Desktop } from "../desktop/desktop.ts";

/** Each picture and how long it stays; the last one stays for good. */
const frames: [name: string, ms: number][] = [
  ["tap-1", 60],
  ["tap-2", 80],
  ["tap-3", 110],
  ["tap-4", 80],
  ["tap-5", 70],
  ["rest", 90],
  ["tap-6", 130],
  ["rest", 0],
];

export const dockPicture = (resources: string, name: string) => join(resources, "dock", `${name}.png`);

/** Lets the dock icon hop, unless it hops already. */
export function hopper({ dock, resources }: Desktop, clock: Clock): () => void {
  let hopping = false;
  return () => {
    if (!dock || hopping) return;
    hopping = true;
    let at = 0;
    for (const [index, [name, ms]] of frames.entries()) {
      clock.after(at, () => {
        dock.setIcon(dockPicture(resources, name));
        if (index === frames.length - 1) hopping = false;
      });
      at += ms;
    }
  };
}
