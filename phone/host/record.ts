import { readTokens } from "../../src/gateway/connect.ts";
import { keptDescriptor, type SessionDescriptor } from "../../src/gateway/descriptor.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { jsonRecord, needing, shape, string } from "../../src/shared/read.ts";

const address = (scheme: RegExp) => (value: unknown) =>
  typeof value === "string" && URL.canParse(value) && scheme.test(value) ? value : undefined;

/** Who this phone is, to every gateway: an Ed25519 key pair in base64url. */
const readKey = shape({
  /** The SHA-256 of the raw public key, in lower-case hex. */
  deviceId: string,
  publicKey: string,
  /** PKCS #8. */
  privateKey: string,
});

export type PhoneKey = ReturnType<typeof readKey>;

const readRecord = shape({
  key: needing(readKey, "deviceId", "publicKey", "privateKey"),
  /** The joined gateway's WebSocket address, as its code gave it. */
  gateway: address(/^wss?:/i),
  /** The origin of the cloud service. */
  cloud: address(/^https?:/i),
  descriptor: keptDescriptor,
  /** What gateways issued, by "<device>:<role>". */
  tokens: readTokens,
});

/** What lasts of the phone's connection. */
type PairingRecord = Partial<ReturnType<typeof readRecord>>;

/** Texts that only this application reads. */
export interface SecureStore {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  /** Hears when another tab has written. */
  onChange?(listener: () => void): void;
}

export interface RecordKeeper {
  read(): Readonly<PairingRecord>;
  /** Changes what is there by then, and keeps it whole. */
  write(change: (record: Readonly<PairingRecord>) => PairingRecord): void;
  /** A renewed session takes the place of the one before it, also where a trial would go back to. */
  renew(spent: SessionDescriptor, next: SessionDescriptor): void;
  /** What is written from here on counts only once the trial is settled. */
  trial(): void;
  /** Keeps what the trial brought, or goes back to what was there before it; the phone's key stays. Ends once that lasts. */
  settle(worked: boolean): Promise<void>;
}

const name = "halvex.web";
/** A full disk may have room again by then. */
const retryMs = 30_000;

export const isPaired = ({ gateway, descriptor, tokens }: Readonly<PairingRecord>): boolean =>
  gateway !== undefined && (descriptor !== undefined || Object.keys(tokens ?? {}).length > 0);

/** Opens the record; one that an earlier version left in the page's plain storage moves to the secure one. */
export async function openRecord(
  store: SecureStore,
  plain: Pick<Storage, "getItem" | "removeItem">,
  clock: Clock,
): Promise<RecordKeeper> {
  const old = plain.getItem(name);
  // What can't be read at the second try either is lost; the phone can still join again.
  const read = () => store.get(name);
  const text = await read()
    .catch(read)
    .catch(() => null);
  let current: PairingRecord = readRecord(jsonRecord(text ?? old));
  let before: PairingRecord | undefined;
  let writing: Promise<unknown> = Promise.resolve();
  let cancelRetry = () => {};
  const keep = () => {
    cancelRetry();
    writing = writing
      .then(() => store.set(name, JSON.stringify(before ?? current)))
      .catch(() => {
        cancelRetry = clock.after(retryMs, keep);
      });
    return writing;
  };
  if (old !== null) {
    await keep();
    if ((await read().catch(() => null)) !== null) plain.removeItem(name);
  }
  // What another tab has left or renewed must not come back with the next write of this one.
  store.onChange?.(async () => {
    const text = await read().catch(() => null);
    if (text !== null && !before) current = readRecord(jsonRecord(text));
  });
  return {
    read: () => current,
    write(change) {
      current = change(current);
      if (!before) void keep();
    },
    renew(spent, next) {
      const renewed = (record: PairingRecord) =>
        record.descriptor === spent ? { ...record, descriptor: next } : record;
      current = renewed(current);
      before &&= renewed(before);
      void keep();
    },
    trial() {
      before ??= current;
    },
    async settle(worked) {
      if (!before) return;
      if (!worked) current = { ...before, key: current.key };
      before = undefined;
      await keep();
    },
  };
}
