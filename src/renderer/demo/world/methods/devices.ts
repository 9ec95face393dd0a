import type { Methods, Realm } from "../realm.ts";
import { minute, names } from "../seeds/names.ts";

/** The person's devices, and what waits for the person's word on any of them. */
export function deviceMethods({ clock }: Realm): Methods {
  return {
    "node.list": () => ({
      nodes: [
        { nodeId: "mac1", displayName: names.mac, platform: "macOS 27.2" },
        { nodeId: "ph1", displayName: names.phone, platform: "iOS 27.3" },
      ],
    }),
    "device.pair.setupCode": () => ({
      setupCode: "DEMO-SETUP-CODE-000000000",
      expiresAtMs: clock.now() + 10 * minute,
    }),
    "exec.approval.list": () => [],
    "plugin.approval.list": () => [],
  };
}
