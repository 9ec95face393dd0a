import type { GatewayPlatform } from "../../gateway/client.ts";
import type { Clock } from "../../shared/clock.ts";
import { cloudService } from "../../shared/defaults.ts";
import { systemClock } from "../clock.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { type Dial, dialer } from "../net/dial.ts";
import { createHttp } from "../net/http.ts";
import { gatewaySockets } from "../net/socket.ts";
import { introduction } from "./device.ts";
import { SealedKeyStore } from "./key-store.ts";
import { Link, type LinkHooks } from "./link.ts";
import type { ReachableGateway } from "./local-answers.ts";
import { readInvitation } from "./pairing.ts";
import { BrowserSignIn } from "./signin.ts";

interface ConnectionSetting extends LinkHooks {
  /** The application data folder of this person. */
  data: string;
  /** The application's version. */
  version: string;
  local: ReachableGateway;
  clock?: Clock;
}

export interface Connection {
  link: Link;
  signIn: BrowserSignIn;
  vault: SealedKeyStore;
  /** The ways out of this computer, by the system's proxies. */
  dial: Dial;
  gateway: GatewayPlatform;
  /** The host that a code leads to; fails in words for people when it is no good. */
  hostOf(code: string): string;
}

/** Everything that the shell needs to reach a gateway and the cloud service. */
export function openConnection(
  desktop: Pick<Desktop, "ready" | "sealing" | "proxyFor">,
  { data, version, local, clock = systemClock, state, event }: ConnectionSetting,
): Connection {
  const vault = new SealedKeyStore(data, desktop);
  const ways = dialer((url) => desktop.proxyFor(url));
  const dial = local.guard?.(ways) ?? ways;
  const http = createHttp(dial, clock);
  const gateway = { openSocket: gatewaySockets(dial), clock, random: Math.random };
  const link = new Link(
    { vault, http, gateway, local, introduction: introduction(version) },
    { state, event },
  );
  return {
    link,
    signIn: new BrowserSignIn(vault),
    vault,
    dial,
    gateway,
    hostOf(code) {
      const { cloud = cloudService } = vault.read();
      return new URL(readInvitation(code, clock.now(), cloud).gateway).host;
    },
  };
}
