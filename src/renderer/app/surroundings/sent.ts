import { isRecord, list } from "../../../shared/read.ts";
import { type Attachment, fromBase64, type SentItem } from "../model/attachments.ts";
import type { UserLine } from "../model/lines.ts";
import { browserTable, type Table, takeFormer } from "./database.ts";
import { decodeText } from "./decode.ts";
import { jpegAddress, toJpeg } from "./pictures.ts";
import { createSignal } from "./surroundings.ts";

/** What a sent message carried, of which the gateway's transcript keeps the names alone. */
interface SentRecord {
  bot: string;
  text: string;
  at: number;
  items: SentItem[];
}

const most = 200;
/** Of a UUID. */
const idLength = 36;
const nearMs = 600_000;
const longestText = 262_144;
const readable =
  /\.(?:txt|md|markdown|csv|tsv|json|jsonl|ya?ml|toml|log|xml|html?|css|jsx?|tsx?|py|rb|go|rs|java|swift|c|cpp|h|sh|sql)$/i;

const isSent = (value: unknown): value is SentRecord =>
  isRecord(value) &&
  typeof value.bot === "string" &&
  typeof value.text === "string" &&
  typeof value.at === "number" &&
  Array.isArray(value.items);

type Shown = Pick<SentItem, "preview" | "width" | "height" | "text">;

async function shownOf(file: Attachment, shrink: typeof toJpeg): Promise<Shown> {
  const { name, type, size, content, mimeType } = file;
  if (type === "image") {
    const jpeg = await shrink(new Blob([fromBase64(content)], { type: mimeType }), 720, 0.82);
    return jpeg ? { preview: jpegAddress(jpeg.bytes), width: jpeg.width, height: jpeg.height } : {};
  }
  if (size > longestText || !readable.test(name)) return {};
  return { text: decodeText(fromBase64(content), true) };
}

/** A file that can't be read is kept by its name alone. */
const itemOf = async (file: Attachment, shrink: typeof toJpeg): Promise<SentItem> => ({
  name: file.name,
  image: file.type === "image",
  size: file.size,
  ...(await shownOf(file, shrink).catch(() => ({}))),
});

type Message = Pick<UserLine, "id" | "nonce" | "text" | "at">;

/** Earlier versions knew a message by its words and time alone. */
const nameless = "former ";

/** Without a table the records live as long as the page. */
export function createSent(
  table?: Table<unknown>,
  former: (keep: (records: unknown) => Promise<void>) => Promise<void> = async () => {},
  shrink = toJpeg,
) {
  const signal = createSignal();
  /** By the id that a message has from its beginning, in the order in which they were sent. */
  let sent: ReadonlyMap<string, SentRecord> = new Map();
  let reading: Promise<void> | undefined;
  /** What is known of files before they are sent. */
  const ready = new WeakMap<Attachment, SentItem>();

  function add(entries: Iterable<readonly [string, unknown]>): void {
    const known = [...entries].filter((entry): entry is [string, SentRecord] => isSent(entry[1]));
    if (known.length === 0) return;
    const all = [...new Map([...sent, ...known])].sort(([, one], [, other]) => one.at - other.at);
    sent = new Map(all.slice(-most));
    signal.tell();
  }

  async function read(): Promise<void> {
    if (!table) return;
    add(await table.all());
    await former(async (records) => {
      const old = new Map(list(records).map((record, place) => [nameless + place, record]));
      add(old);
      if (old.size > 0) await table.write(old);
    });
  }

  const start = (): Promise<void> => {
    reading ??= read().catch(() => {});
    return reading;
  };

  table?.onChange((keys) => {
    if (reading) table.read(keys).then(add, () => {});
  });

  return {
    start,
    list: () => sent,

    subscribe(listener: () => void) {
      start();
      return signal.subscribe(listener);
    },

    /** Looks at a file that may be sent: its message then shows it from the first moment. */
    async expect(file: Attachment): Promise<void> {
      ready.set(file, await itemOf(file, shrink));
    },

    async remember(
      id: string,
      message: Omit<SentRecord, "items">,
      files: readonly Attachment[],
    ): Promise<void> {
      if (files.length === 0) return;
      const before = new Set(sent.keys());
      const known = files.flatMap((file) => ready.get(file) ?? []);
      if (known.length === files.length) add([[id, { ...message, items: known }]]);
      await start();
      const items = await Promise.all(files.map((file) => ready.get(file) ?? itemOf(file, shrink)));
      const record = { ...message, items };
      for (const key of sent.keys()) before.add(key);
      add([[id, record]]);
      const dropped = [...before].filter((key) => !sent.has(key));
      const changes = new Map<string, unknown>([
        [id, record],
        ...dropped.map((key) => [key, undefined] as const),
      ]);
      await table?.write(changes).catch(() => {});
    },

    /** On a phone the pictures go with their gateway. */
    async forget(): Promise<void> {
      await start();
      const all = [...sent.keys()];
      sent = new Map();
      signal.tell();
      await table?.write(new Map(all.map((key) => [key, undefined]))).catch(() => {});
    },

    /** What a message carried. One whose id the transcript does not tell is known by its words and time. */
    sentFor(bot: string, { id, nonce = id, text, at }: Message): SentItem[] | undefined {
      // Each member of a room has a copy, whose id begins with the message's own.
      const own = sent.get(nonce) ?? sent.get(nonce.slice(0, idLength));
      if (own) return own.items;
      const words = text.trim();
      const away = (record: SentRecord) => (at === undefined ? 0 : Math.abs(record.at - at));
      const [nearest] = [...sent]
        .filter(([key]) => nonce === id || key.startsWith(nameless))
        .map(([, record]) => record)
        .filter((record) => record.bot === bot && record.text === words && away(record) <= nearMs)
        .sort((one, other) => away(one) - away(other));
      return nearest?.items;
    },
  };
}

const page = globalThis.indexedDB
  ? createSent(browserTable("sent"), (keep) =>
      takeFormer({ database: "halvex-sent", table: "records", key: "list" }, keep),
    )
  : createSent();

export const { expect: expectFile, remember, sentFor, forget: forgetSent } = page;

/** The records, for whoever draws messages. */
export const sentFiles = { get: page.list, subscribe: page.subscribe, of: page.sentFor };
