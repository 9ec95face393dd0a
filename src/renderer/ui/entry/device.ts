import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";

/** This computer's name, once it is known. */
export function useDevice(): string | undefined {
  const { host } = useOps();
  return useRemote("device", async () => (await host.info()).device).data;
}
