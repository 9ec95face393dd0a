import { isRecord, list } from "../../../shared/read.ts";
import { type Attachment, fromBase64, type SentItem } from "../model/attachments.ts";
import { type StoredValue, storedValue } from "./database.ts";
import { createSignal } from "./page.ts";
import { jpegAddress, toJpeg } from "./pictures.ts";

/** What a sent message carried, of which the gateway's transcript keeps the names alone. */
export interface SentRecord {
  bot: string;
  text: string;
  at: number;
  items: SentItem[];
}

const most = 200;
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

const recordsIn = (kept: unknown): SentRecord[] => list(kept).filter(isSent);

type Shown = Pick<SentItem, "preview" | "width" | "height" | "text">;

async function shownOf(file: Attachment, shrink: typeof toJpeg): Promise<Shown> {
  const { name, type, size, content, mimeType } = file;
  if (type === "image") {
    const jpeg = await shrink(new Blob([fromBase64(content)], { type: mimeType }), 720, 0.82);
    return jpeg ? { preview: jpegAddress(jpeg.bytes), width: jpeg.width, height: jpeg.height } : {};
  }
  if (size > longestText || !readable.test(name)) return {};
  return { text: new TextDecoder("utf-8", { fatal: true }).decode(fromBase64(content)) };
}

/** A file that can't be read is kept by its name alone. */
const itemOf = async (file: Attachment, shrink: typeof toJpeg): Promise<SentItem> => ({
  name: file.name,
  image: file.type === "image",
  size: file.size,
  ...(await shownOf(file, shrink).catch(() => ({}))),
});

export function createSent(shelf: StoredValue, shrink = toJpeg) {
  const signal = createSignal();
  let sent: SentRecord[] = [];
  let reading: Promise<void> | undefined;

  function set(next: SentRecord[]) {
    sent = next.slice(-most);
    signal.tell();
  }

  /** Without a database the records live as long as the page. */
  const start = (): Promise<void> => {
    reading ??= shelf.read().then(
      (kept) => {
        const earlier = recordsIn(kept);
        if (earlier.length > 0) set([...earlier, ...sent]);
      },
      () => {},
    );
    return reading;
  };

  return {
    start,
    list: () => sent,

    subscribe(listener: () => void) {
      start();
      return signal.subscribe(listener);
    },

    async remember(bot: string, text: string, at: number, files: readonly Attachment[]): Promise<void> {
      if (files.length === 0) return;
      await start();
      const items = await Promise.all(files.map((file) => itemOf(file, shrink)));
      const record = { bot, text: text.trim(), at, items };
      set([...sent, record]);
      await shelf.change((kept) => [...recordsIn(kept), record].slice(-most)).catch(() => {});
    },

    /** What the message with this text carried, of several the one sent nearest to that time. */
    sentFor(bot: string, text: string, at?: number): SentItem[] | undefined {
      const words = text.trim();
      const away = (record: SentRecord) => (at === undefined ? 0 : Math.abs(record.at - at));
      return sent
        .filter((record) => record.bot === bot && record.text === words && away(record) <= nearMs)
        .reduce<SentRecord | undefined>(
          (nearest, record) => (nearest && away(nearest) <= away(record) ? nearest : record),
          undefined,
        )?.items;
    },
  };
}

const page = createSent(storedValue("halvex-sent", "records", "list"));

export const { remember, sentFor } = page;

/** The records, for whoever draws messages. */
export const sentFiles = { get: page.list, subscribe: page.subscribe, of: page.sentFor };
