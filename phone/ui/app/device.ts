import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { useStore } from "../../store/store.ts";

/** The device's name, where it tells one. */
export function useDevice(): string | undefined {
  const [, { host }] = useStore(() => undefined);
  return useRemote("device", async () => (await host.info()).device).data || undefined;
}
