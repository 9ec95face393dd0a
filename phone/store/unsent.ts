import { keepDraft, quoteFrom } from "../../src/renderer/app/chats/drafts.ts";
import { entriesUnder, type PageStorage, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import {
  amount,
  flag,
  given,
  namedTexts,
  needing,
  record,
  shape,
  string,
  texts,
  written,
} from "../../src/shared/read.ts";
import type { Core } from "./core.ts";

// A phone ends pages that are out of sight: what was written and has not arrived must outlive them.

const keptAfter = 400;

/** A message of which it is not known yet whether it has arrived. */
const readUnsent = shape({
  nonce: string,
  text: string,
  quote: quoteFrom,
  /** By their ids. */
  files: texts,
  /** It stands in the composer again. */
  back: given(flag),
  /** The line whose question or card it answers. */
  answers: written,
  /** Of a message to a room: who has not answered it yet. */
  members: texts,
  /** The first of them has it. */
  begun: given(flag),
  /** The last sign that it was under way; none where it never was. */
  at: amount,
});

export type Unsent = ReturnType<typeof readUnsent>;

const letterFrom = needing(readUnsent, "nonce");

const letterKey = "halvex.letter.";

export const keepLetter = (storage: PageStorage, chat: string, letter: Unsent): unknown =>
  write(storage, letterKey + chat, JSON.stringify(letter));

export const dropLetter = (storage: PageStorage, chat: string): void => storage.removeItem(letterKey + chat);

/** By chat id. */
export const letters = (storage: PageStorage): [string, Unsent][] =>
  entriesUnder(storage, letterKey).flatMap(([chat, raw]): [string, Unsent][] => {
    const letter = letterFrom(raw);
    return letter ? [[chat, letter]] : [];
  });

const returnedKey = "halvex.returned.";

/** This text stands in that chat's composer again, unsent; an empty one says that none does. */
export const keepReturned = (storage: PageStorage, chat: string, text: string): unknown =>
  text ? write(storage, returnedKey + chat, JSON.stringify(text)) : storage.removeItem(returnedKey + chat);

/** By chat id. */
export const loadReturned = (storage: PageStorage): Record<string, string> =>
  namedTexts(Object.fromEntries(entriesUnder(storage, returnedKey)));

const farewellKey = "halvex.farewell";

export const keepFarewell = (storage: PageStorage, text: string): unknown =>
  text ? write(storage, farewellKey, text) : storage.removeItem(farewellKey);

export const loadFarewell = (storage: PageStorage): string => storage.getItem(farewellKey) ?? "";

const filesKey = "halvex.attached.";

/** Chat id to the ids of the files that waited in its composer. */
export const attachedIds = (storage: PageStorage): [string, string[]][] =>
  entriesUnder(storage, filesKey).map(([chat, ids]) => [chat, texts(ids)]);

/** Whether the page before this one has left files behind. */
export const expectsFiles = (storage: PageStorage): boolean =>
  attachedIds(storage).length > 0 ||
  letters(storage).some(([, { files }]) => files.length > 0) ||
  asides(storage).length > 0;

const readWritten = shape({ text: string, quote: quoteFrom, files: texts, letter: letterFrom });

/** What was written for a gateway that was left. */
export interface Aside {
  /** What tells that gateway from others: messages of its chats. */
  marks: readonly string[];
  chats: Readonly<Record<string, ReturnType<typeof readWritten>>>;
}

const asideKey = "halvex.aside.";

export const keepAside = (storage: PageStorage, id: string, aside: Aside): unknown =>
  write(storage, asideKey + id, JSON.stringify(aside));

export const dropAside = (storage: PageStorage, id: string): void => storage.removeItem(asideKey + id);

export const asides = (storage: PageStorage): [string, Aside][] =>
  entriesUnder(storage, asideKey).map(([id, raw]) => {
    const { marks, chats } = record(raw);
    const written = Object.entries(record(chats)).map(([chat, entry]) => [chat, readWritten(entry)]);
    return [id, { marks: texts(marks), chats: Object.fromEntries(written) }];
  });

/** Keeps what stands in the composers; the function that it answers does so at once. */
export function keepDrafts(core: Core): () => void {
  const { snapshot, subscribe, storage, files: waiting, clock, view } = core;
  let kept = snapshot();
  let keptFiles = kept.files;
  let stopWaiting: (() => void) | undefined;

  const keepFiles = () => {
    const { files } = snapshot();
    const before = keptFiles;
    keptFiles = files;
    for (const [chat, attached] of Object.entries(files)) {
      if (attached === before[chat]) continue;
      waiting.add(attached);
      if (attached.length > 0) write(storage, filesKey + chat, JSON.stringify(attached.map(({ id }) => id)));
      else storage.removeItem(filesKey + chat);
    }
    for (const chat of Object.keys(before)) if (!files[chat]) storage.removeItem(filesKey + chat);
  };

  /** Lets go of files that are needed no more. */
  const sweep = () => {
    if (waiting.held.size === 0) return;
    const left = asides(storage).flatMap(([, { chats }]) => Object.values(chats));
    const wanted = [
      ...Object.values(snapshot().files).flatMap((attached) => attached.map(({ id }) => id)),
      ...letters(storage).flatMap(([, { files }]) => files),
      ...left.flatMap(({ files, letter }) => [...files, ...(letter?.files ?? [])]),
    ];
    waiting.keepOnly(new Set(wanted));
  };

  const keep = () => {
    stopWaiting?.();
    stopWaiting = undefined;
    const before = kept;
    kept = snapshot();
    const { drafts, replying } = kept;
    for (const chat of Object.keys({ ...before.drafts, ...drafts, ...before.replying, ...replying })) {
      if (drafts[chat] === before.drafts[chat] && replying[chat] === before.replying[chat]) continue;
      keepDraft(storage, chat, { text: drafts[chat] ?? "", reply: replying[chat], t: clock.now() });
    }
    sweep();
  };
  subscribe(() => {
    const { drafts, replying, files } = snapshot();
    if (files !== keptFiles) keepFiles();
    if (drafts !== kept.drafts || replying !== kept.replying || files !== kept.files)
      stopWaiting ??= clock.after(keptAfter, keep);
  }, true);
  view.onVisibility(keep);
  return keep;
}
