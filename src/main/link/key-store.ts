import { rmSync } from "node:fs";
import { join } from "node:path";
import type { Desktop } from "../desktop/desktop.ts";
import { readStored, setAside, writeStored } from "../disk.ts";
import { type KeyStore, type Keys, readKeys } from "./connection-keys.ts";

/** Marks a file that the system could not seal. */
const plain = "hx0:";

/** The one file of keys, sealed by the system where it can. */
export class SealedKeyStore implements KeyStore {
  readonly #path: string;
  readonly #desktop: Pick<Desktop, "sealing">;
  #ready = false;
  #keys: Readonly<Keys> | null = null;
  #locked: "closed" | "foreign" | null = null;

  constructor(data: string, desktop: Pick<Desktop, "ready" | "sealing">) {
    this.#path = join(data, "vault.bin");
    this.#desktop = desktop;
    void desktop.ready.then(() => {
      this.#ready = true;
    });
  }

  read(): Readonly<Keys> {
    if (!this.#ready) throw new Error("vault read before app is ready");
    this.#keys ??= this.#load();
    return this.#keys;
  }

  /**
   * There is a sealed file, but it didn't open: it counts as empty and stays as it is. "closed" is the system's key
   * store, which the toolkit asks once a run; a "foreign" file was sealed with a key that it doesn't have.
   */
  get locked(): "closed" | "foreign" | null {
    this.read();
    return this.#locked;
  }

  write(change: (keys: Readonly<Keys>) => Readonly<Keys>): Readonly<Keys> {
    const keys = this.read();
    const next = change(keys);
    if (next === keys) return keys;
    if (this.#locked) setAside(this.#path);
    this.#locked = null;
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
      if (!this.#locked) rmSync(this.#path, { force: true });
    }
  }

  #load(): Keys {
    this.#locked = null;
    const tell = ({ message }: Error) => console.warn("[vault] unreadable, set aside:", message);
    return readStored(this.#path, (content) => this.#understand(content), tell) ?? {};
  }

  #understand(content: Buffer): Keys {
    if (content.every((byte) => byte === 0)) throw new Error("nothing in it");
    const text = this.#unseal(content);
    if (text === null) {
      this.#locked = this.#desktop.sealing ? "foreign" : "closed";
      console.warn("[vault] the system's key store doesn't open it");
      return {};
    }
    const keys = readKeys(parsed(text));
    if (!keys) throw new Error("no record of keys");
    return keys;
  }

  #unseal(content: Buffer): string | null {
    if (content.subarray(0, plain.length).toString() === plain)
      return content.subarray(plain.length).toString();
    try {
      return this.#desktop.sealing?.unseal(content) ?? null;
    } catch {
      return null;
    }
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
