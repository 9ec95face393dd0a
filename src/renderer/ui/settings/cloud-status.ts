import { useEffect } from "react";
import type { CloudStatus } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";

const wakingEvery = 3000;

/** How the computer is on which the Bots run: asked for each place, once the gateway is back, and while it wakes. */
export function useCloudStatus(): CloudStatus {
  const [{ local, cloud }, store] = useStore(({ link, cloud }) => ({ local: link.place === "local", cloud }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each place
  useEffect(() => {
    void store.loadCloud();
  }, [local]);

  useEffect(() => gatewayBack.subscribe(() => void store.loadCloud()), [store]);

  // It was started anew, or wakes: that takes half a minute.
  const waking = cloud.state === "preparing";
  useEffect(() => {
    if (!waking) return;
    const timer = setInterval(() => void store.loadCloud(), wakingEvery);
    return () => clearInterval(timer);
  }, [waking, store]);

  return cloud;
}
