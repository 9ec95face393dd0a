import { type Door, letIn } from "./admission.ts";
import { issueSetup } from "./cloud.ts";
import type { Methods } from "./gateway.ts";

interface Setting {
  door: Door;
  gatewayAddress(): string;
  changed(): void;
}

/** New devices: setup codes for them, and the word of somebody who is in already. */
export function pairingMethods({ door, gatewayAddress, changed }: Setting): Methods {
  return {
    "device.pair.setupCode"({ bootstrapProfile, publicUrl }) {
      const url = typeof publicUrl === "string" ? publicUrl : gatewayAddress();
      const code = issueSetup(door.keys, url, { admits: bootstrapProfile !== "node" });
      changed();
      return code;
    },
    "device.pair.list": () => ({
      pending: door.knocks.map(({ requestId, deviceId, role, name }) => ({
        requestId,
        deviceId,
        role,
        name,
      })),
    }),
    "device.pair.approve"({ requestId }) {
      const knock = door.knocks.find((one) => one.requestId === requestId);
      if (!knock) throw new Error("pairing request not found");
      letIn(door.keys, knock);
      door.knocks = door.knocks.filter((one) => one !== knock);
      changed();
      return {};
    },
    "node.list": () => ({
      nodes: door.keys.devices
        .filter(({ tokens }) => tokens.node)
        .map(({ id, name }) => ({ nodeId: id, displayName: name })),
    }),
    "node.pair.list": () => ({
      pending: door.keys.devices
        .filter((device) => device.asks)
        .map((device) => ({ requestId: device.id, nodeId: device.id, commands: device.asks })),
    }),
    "node.pair.approve"({ requestId }) {
      const device = door.keys.devices.find((one) => one.id === requestId && one.asks);
      if (!device) throw new Error("pairing request not found");
      device.commands = device.asks;
      delete device.asks;
      changed();
      return {};
    },
  };
}
