import { amount, isRecord, record, shape, worded } from "../../../shared/read.ts";
import { type KeyStorage, keysOf, type PageStorage, readJson, write } from "../surroundings/surroundings.ts";

/** The line that a draft answers; the id may be empty. */
export interface Quote {
  id: string;
  text: string;
}

const draftKey = "halvex.draft.";

/** A quote from outside, which may name no line. */
export function quoteFrom(raw: unknown): Quote | undefined {
  const { id, text: words } = record(raw);
  return typeof words === "string" ? { id: typeof id === "string" ? id : "", text: words } : undefined;
}

const readDraft = shape({
  text: worded,
  reply: quoteFrom,
  /** The time of the newest draft of another Mac that these words have followed. */
  t: amount,
});

export type SavedDraft = ReturnType<typeof readDraft>;

/** The chat whose draft that key holds. */
export const draftChat = (key: string): string | undefined =>
  key.startsWith(draftKey) ? key.slice(draftKey.length) : undefined;

export const draftUnder = (chat: string): string => draftKey + chat;

export function loadDraft(storage: Pick<KeyStorage, "getItem">, chat: string): SavedDraft | undefined {
  const raw = readJson(storage, draftKey + chat);
  return isRecord(raw) ? readDraft(raw) : undefined;
}

/** What stood in the composers, by chat id. */
export const loadDrafts = (storage: PageStorage): Record<string, SavedDraft> =>
  Object.fromEntries(
    keysOf(storage).flatMap((key) => {
      const chat = draftChat(key);
      const draft = chat !== undefined && loadDraft(storage, chat);
      return draft ? [[chat, draft]] : [];
    }),
  );

/** An empty draft leaves nothing behind. */
export function keepDraft(
  storage: Pick<KeyStorage, "setItem" | "removeItem">,
  chat: string,
  draft: SavedDraft,
): void {
  if (draft.text.trim() !== "" || draft.reply) write(storage, draftKey + chat, JSON.stringify(draft));
  else storage.removeItem(draftKey + chat);
}
