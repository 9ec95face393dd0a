import type { SignIn as PendingSignIn } from "../../shared/records.ts";
import type { Desktop } from "../desktop/desktop.ts";
import type { Link, LinkHooks } from "./link.ts";
import type { LocalGateway } from "./local.ts";

export interface ConnectionSetting extends LinkHooks {
  /** The application data folder of this person. */
  data: string;
  version: string;
  local: LocalGateway;
}

/** The sign-in in the person's browser. */
export interface SignIn {
  /** What `begin` opened last, until it comes home or is given up. */
  readonly pending: PendingSignIn | null;
  /** Makes the address to open in the browser; an address that the person typed names the cloud service. */
  begin(address?: string, via?: string): Promise<PendingSignIn | null>;
  /** Takes an app link or a code; `matched` when it answers a sign-in that was begun here. */
  accept(link: string): { code: string; matched: boolean } | { refused: string };
  cancel(): void;
}

export interface Connection {
  link: Link;
  signIn: SignIn;
  /** The host that a code leads to; null when it leads nowhere. */
  hostOf(code: string): string | null;
}

/** Everything that the shell needs to reach a gateway and the cloud service. */
export type OpenConnection = (desktop: Desktop, setting: ConnectionSetting) => Connection;
