import { rmSync } from "node:fs";
import { join } from "node:path";
import type { DeviceAuthToken, DeviceIdentity } from "../../gateway/connect.ts";
import type { Place } from "../../shared/records.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { readStored, writeStored } from "../disk.ts";
import type { SessionDescriptor } from "./descriptor.ts";

export interface Keys {
  /** Who this computer is to gateways, as a client … */
  identity?: DeviceIdentity;
  /** … and as a device that Bots may use. */
  nodeIdentity?: DeviceIdentity;
  /** What gateways issued, by "<device>:<role>"; those of the gateway on this computer begin with "local:". */
  tokens?: Record<string, DeviceAuthToken>;
  /** Where the gateway runs; cloud until somebody chose. */
  place?: Place;
  /** The joined gateway's WebSocket address. */
  gateway?: string;
  /** The origin of the cloud service. */
  cloud?: string;
  descriptor?: SessionDescriptor;
}

/** Marks a file that the system could not seal. */
const plain = "hx0:";

/** The one file of keys, sealed by the system where it can. */
export class Vault {
  readonly #path: string;
  readonly #desktop: Pick<Desktop, "sealing">;
  #ready = false;
  #keys: Readonly<Keys> | null = null;

  constructor(data: string, desktop: Pick<Desktop, "ready" | "sealing">) {
    this.#path = join(data, "vault.bin");
    this.#desktop = desktop;
    void desktop.ready.then(() => {
      this.#ready = true;
    });
  }

  read(): Readonly<Keys> {
    if (!this.#ready) throw new Error("vault read before app is ready");
    this.#keys ??=
      readStored(
        this.#path,
        (content) => this.#unseal(content),
        ({ message }) => console.warn("[vault] unreadable, set aside:", message),
      ) ?? {};
    return this.#keys;
  }

  /** Nothing is written when the change answers what it was given. */
  write(change: (keys: Readonly<Keys>) => Readonly<Keys>): Readonly<Keys> {
    const keys = this.read();
    const next = change(keys);
    if (next === keys) return keys;
    this.#keys = next;
    const text = JSON.stringify(next);
    writeStored(this.#path, this.#desktop.sealing?.seal(text) ?? plain + text);
    return next;
  }

  /** Keeps what is answered; the file goes when that is nothing. */
  forget(keep: (keys: Readonly<Keys>) => Readonly<Keys> = () => ({})): void {
    const kept = keep(this.read());
    if (Object.values(kept).some((value) => value !== undefined)) this.write(() => kept);
    else {
      this.#keys = {};
      rmSync(this.#path, { force: true });
    }
  }

  #unseal(content: Buffer): Keys {
    const sealed = content.subarray(0, plain.length).toString() !== plain;
    const { sealing } = this.#desktop;
    if (sealed && !sealing) throw new Error("the system's key store can't be reached");
    const text = sealed && sealing ? sealing.unseal(content) : content.subarray(plain.length).toString();
    const keys = parsed(text);
    if (typeof keys !== "object" || keys === null || Array.isArray(keys))
      throw new Error("no record of keys");
    return keys;
  }
}

/** The parser's own error would quote what the file holds. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
