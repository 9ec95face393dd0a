import { homedir } from "node:os";
import { join } from "node:path";
import type { Variant } from "../variant.ts";

/** Begins the names under which the system knows this maker's background agents. */
const maker = "example.halvex";

const ports = { gateway: 18800, control: 18790 };

/** Where a gateway on this computer answers, by what is added to the usual ports. */
export function addressesAt(shift: number) {
  // By its number: "localhost" may lead to [::1], where somebody else's program can listen.
  const gateway = `127.0.0.1:${ports.gateway + shift}`;
  return {
    socket: `ws://${gateway}`,
    http: `http://${gateway}`,
    control: `http://127.0.0.1:${ports.control + shift}`,
  };
}

/** Where the gateway on this computer lives, and where it answers. */
export function hostLayout(
  { brand, demoBuild, portShift }: Pick<Variant, "brand" | "demoBuild" | "portShift">,
  home = homedir(),
) {
  const folder = join(home, "Library/Application Support", brand, "host");
  const label = `${maker}.bot.${demoBuild ? "demo." : ""}host`;
  return {
    folder,
    home,
    label,
    /** The application's identifier. */
    owner: `${maker}.bot`,
    demoBuild,
    portShift,
    ...addressesAt(portShift),
    /** Describes the background agent to the system. */
    plist: join(home, "Library/LaunchAgents", `${label}.plist`),
    state: join(folder, "state"),
    /** Names the account whose state that is … */
    account: join(folder, "state.account"),
    /** … and has what belongs to others that were here. */
    others: join(folder, "others"),
    log: join(folder, "logs/host.log"),
    token: join(folder, "gateway.token"),
    credential: join(folder, "relay.credential"),
    runner: join(folder, "run.sh"),
    /** Says where the application lies to which it belongs. */
    application: join(folder, "application"),
    /** Is there while the person wants this computer kept awake. */
    awake: join(folder, "keep-awake"),
    stamp: join(folder, "bundle.stamp"),
    runtime: join(folder, "node/bin/node"),
    app: join(folder, "app"),
    command: join(folder, "app/node_modules/.bin/vezuzido"),
  };
}

export type HostLayout = ReturnType<typeof hostLayout>;
