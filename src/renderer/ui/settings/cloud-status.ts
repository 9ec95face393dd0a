import type { CloudStatus } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";

const wakingEvery = 3000;

/** How the computer is on which the Bots run. It was started anew, or wakes: that takes half a minute. */
export function useCloudStatus(): CloudStatus {
  const [{ place, cloud }, store] = useStore(({ link, cloud }) => ({ place: link.place, cloud }));
  useRemote(`computer:${place}`, () => store.loadCloud().then(() => null), {
    persist: false,
    ...(cloud.state === "preparing" && { every: wakingEvery }),
  });
  return cloud;
}
