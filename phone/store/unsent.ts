import type { Quote } from "../../src/renderer/app/chats/drafts.ts";
import { keepDraft, quoteFrom } from "../../src/renderer/app/chats/drafts.ts";
import { entriesUnder, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { record, string } from "../../src/shared/read.ts";
import type { Core } from "./core.ts";

// A phone ends pages that are out of sight: what was written and has not arrived must outlive them.

const keptAfter = 400;

/** Keeps what stands in the composers. */
export function keepDrafts({ snapshot, subscribe, storage, clock, view }: Core): void {
  let kept = snapshot();
  let stopWaiting: (() => void) | undefined;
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
  };
  subscribe(() => {
    const { drafts, replying } = snapshot();
    if (drafts !== kept.drafts || replying !== kept.replying) stopWaiting ??= clock.after(keptAfter, keep);
  }, true);
  view.onVisibility(keep);
}

/** A message of which it is not known yet whether it has arrived. */
export interface Unsent {
  nonce: string;
  text: string;
  quote?: Quote;
  /** It stands in the composer again. */
  back?: boolean;
}

const letterKey = "halvex.letter.";

export const keepLetter = ({ storage }: Core, chat: string, letter: Unsent): unknown =>
  write(storage, letterKey + chat, JSON.stringify(letter));

export const dropLetter = ({ storage }: Core, chat: string): void => storage.removeItem(letterKey + chat);

/** By chat id. */
export const letters = ({ storage }: Core): [string, Unsent][] =>
  entriesUnder(storage, letterKey).flatMap(([chat, raw]): [string, Unsent][] => {
    const { nonce, text, quote, back } = record(raw);
    const letter = { nonce: string(nonce) ?? "", text: string(text) ?? "", quote: quoteFrom(quote) };
    return letter.nonce && letter.text ? [[chat, { ...letter, back: back === true }]] : [];
  });
