import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { useOps } from "../../store/store.ts";

/** The device's name, where it tells one. */
export function useDevice(): string | undefined {
  const { host } = useOps();
  return useRemote("device", async () => (await host.info()).device).data || undefined;
}
