/*
 * Turns each switch into calls on the gateway, the listening sockets, the troubles and the shared
 * keys. Switches that alter keys or issue codes call `changed` afterwards. Those that close or
 * reopen sockets are put off with `setImmediate`, so the request that threw them can be answered
 * first.
 */
import type { Door } from "./admission.ts";
import { letIn } from "./admission.ts";
import { combinedCode, issueSetup, type Rest, socketAddress } from "./cloud.ts";
import type { Gateway } from "./gateway.ts";
import { secret } from "./key-ring.ts";
import type { Listening } from "./listening.ts";
import type { Switches, Troubles } from "./switchboard.ts";

interface Setting {
  door: Door;
  gateway: Gateway;
  listening: Listening;
  rest: Rest;
  troubles: Troubles;
  changed(): void;
}

/** The switch may have been thrown over one of the connections that it closes. */
const onceAnswered = (act: () => unknown) => setImmediate(act);

export function createSwitches({ door, gateway, listening, rest, troubles, changed }: Setting): Switches {
  const { keys } = door;
  /** One restart after another. */
  let restarted: Promise<void> = Promise.resolve();
  // The wait lies between closing and opening, so the server stays down for at least `downFor`
  // milliseconds.
  const restart = async (downFor: number) => {
    gateway.cut();
    await listening.close();
    await new Promise((done) => setTimeout(done, downFor));
    await listening.open();
  };
  return {
    cut: ({ after } = {}) => gateway.cut(after),
    trouble: troubles.add,
    calm() {
      troubles.clear();
      gateway.silence(false);
    },
    silence: () => gateway.silence(true),
    restart({ downFor = 0 } = {}) {
      onceAnswered(() => {
        // Chained to the one before, so two restarts thrown together don't close and open at the
        // same time.
        restarted = restarted.then(() => restart(downFor));
      });
    },
    expire({ tokens, sessions }) {
      // The device stays known, but the token it holds no longer matches. A role that has no token
      // gains none.
      if (tokens)
        for (const device of keys.devices)
          for (const role of ["operator", "node"] as const)
            if (device.tokens[role] !== undefined) device.tokens[role] = secret();
      if (sessions) for (const session of keys.sessions) session.expiresAt = 0;
      changed();
    },
    sleep() {
      rest.asleep = true;
      gateway.publish({ event: "halvex.sleep" });
    },
    unreachable({ endpoint, on = true }) {
      onceAnswered(() => listening.cutOff(endpoint, on));
    },
    code({ kind = "combined", access, lastsFor } = {}) {
      const url = socketAddress(listening.addresses()[0]);
      // `plain` and `slow` both issue a setup code and differ only in `admits`.
      const code =
        kind === "combined"
          ? combinedCode(keys, url, access, lastsFor)
          : issueSetup(keys, url, { access, admits: kind === "plain", lastsFor }).setupCode;
      changed();
      return code;
    },
    approve() {
      // `splice(0)` empties the shared list and returns what was in it, so nobody is let in twice.
      for (const knock of door.knocks.splice(0)) letIn(keys, knock);
      changed();
    },
    forget() {
      keys.devices = [];
      // Sessions stay in the list and are only marked, while the devices are dropped from it.
      for (const session of keys.sessions) session.removed = true;
      changed();
      gateway.cut();
    },
    emit: gateway.publish,
  };
}
