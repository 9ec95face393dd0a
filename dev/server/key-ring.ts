import { createHash, randomBytes } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Role } from "../../src/gateway/connect.ts";

/** "limited" for a member of somebody else's cloud computer. */
export type Access = "full" | "limited";

export interface Device {
  id: string;
  name: string;
  access: Access;
  /** The token that counts now, for each role that was let in. */
  tokens: Partial<Record<Role, string>>;
  /** What a node may be asked to do … */
  commands?: string[];
  /** … and what else it offers, until somebody approves that. */
  asks?: string[];
}

/** What a setup code opens. */
interface Setup {
  token: string;
  access: Access;
  /** Lets an unknown device in without asking. */
  admits: boolean;
  expiresAt: number;
}

/** What a grant opens, once. */
interface Grant {
  token: string;
  access: Access;
  expiresAt: number;
}

export interface Session {
  ticket: string;
  portTicket: string;
  refresh: string;
  access: Access;
  expiresAt: number;
  /** Its device was removed by its owner. */
  removed?: boolean;
}

/** Everything that lets somebody in, and the port, so that the same keys fit after the next start. */
export interface Keys {
  port?: number;
  devices: Device[];
  setups: Setup[];
  grants: Grant[];
  sessions: Session[];
}

export interface KeyRing {
  keys: Keys;
  save(): void;
}

/** Without a file the keys last as long as the process. */
export function openKeys(file: string | null, now = Date.now()): KeyRing {
  const keys: Keys = { devices: [], setups: [], grants: [], sessions: [] };
  if (file && existsSync(file)) {
    try {
      Object.assign(keys, JSON.parse(readFileSync(file, "utf8")));
    } catch {
      renameSync(file, `${file}.unreadable-${now}`);
    }
  }
  keys.setups = keys.setups.filter((setup) => setup.expiresAt > now);
  keys.grants = keys.grants.filter((grant) => grant.expiresAt > now);
  return {
    keys,
    save() {
      if (!file) return;
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(`${file}.tmp`, JSON.stringify(keys, null, 2), { mode: 0o600 });
      chmodSync(`${file}.tmp`, 0o600);
      renameSync(`${file}.tmp`, file);
    },
  };
}

export const secret = (): string => randomBytes(24).toString("base64url");

export const sha256 = (bytes: Uint8Array): string => createHash("sha256").update(bytes).digest("hex");
