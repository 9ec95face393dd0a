import { useRemote } from "../../app/page/remote.ts";
import { useStore } from "../../app/store/store.ts";

/** This computer's name, once it is known. */
export function useDevice(): string | undefined {
  const [, { host }] = useStore(() => undefined);
  return useRemote("device", async () => (await host.info()).device).data;
}
