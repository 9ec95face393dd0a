import type { Clock } from "../../../shared/clock.ts";
import { number, shape, worded } from "../../../shared/read.ts";
import { equal } from "../model/same.ts";
import { trimmed } from "../model/text.ts";
import { presenceDevice } from "../surroundings/device.ts";
import { type PageStorage, readJson, removeUnder, write } from "../surroundings/surroundings.ts";
import { type Quote, quoteFrom } from "./drafts.ts";
import type { ChatChange, Untold } from "./untold.ts";

const rests = 1500;
/** By chat: when the gateway got this Mac's own draft, whichever window told it. */
const toldKey = "halvex.told-draft.";

/** A draft as the gateway tells it. */
export const readDraft = shape({ text: worded, reply: quoteFrom, t: number, device: worded });
type Told = Omit<ReturnType<typeof readDraft>, "t"> & { t: number };

interface Written {
  text: string;
  reply?: Quote;
}

interface Page {
  clock: Clock;
  storage: PageStorage;
  uuid(): string;
  /** What stands in the composer, unless that is an older message. */
  written(chat: string): Written;
  /** Hears what other Macs have written. */
  look(): Promise<unknown>;
  tell(chat: string, change: ChatChange): unknown;
  take(chat: string, draft: Told): void;
}

/**
 * What stands in a person's composers, on all of their Macs. Where two have written apart each keeps its own words, until
 * those of one are sent or deleted.
 */
export function createSharedDrafts(page: Page, untold: Untold) {
  const { clock, storage } = page;
  const device = presenceDevice(page);
  /** By chat: the time of the newest draft that was heard of. */
  const heard = new Map<string, number>();
  /** By chat: this Mac's own draft as the gateway has it. */
  const held = new Map<string, string>();
  /** By chat: what another Mac holds beside this one's words. */
  const beside = new Map<string, Told>();
  /** Drafts that are about to be sent. */
  const resting = new Map<string, () => void>();

  const newest = (chat: string): number => heard.get(chat) ?? untold.heardBefore(chat, "draft") ?? 0;

  const holdsWords = (chat: string): boolean => page.written(chat).text.trim() !== "";

  /** What stands in the composer is this Mac's own, and the gateway is yet to be told. */
  const note = (chat: string, at = clock.now()): void =>
    untold.note(chat, { draft: page.written(chat) }, at, newest(chat));

  function settle(chat: string): void {
    const theirs = beside.get(chat);
    const own = untold.of(chat, "draft");
    if (!theirs) return void (own && page.tell(chat, own.change));
    if (!holdsWords(chat)) take(chat, theirs);
  }

  function take(chat: string, theirs: Told): void {
    beside.delete(chat);
    storage.removeItem(toldKey + chat);
    page.take(chat, theirs);
  }

  /** The draft is told once nobody has changed it for a moment. */
  function rest(chat: string): void {
    resting.get(chat)?.();
    const cancel = clock.after(rests, async () => {
      await page.look();
      if (resting.get(chat) !== cancel) return;
      resting.delete(chat);
      settle(chat);
    });
    resting.set(chat, cancel);
  }

  return {
    held: (chat: string): string | undefined => held.get(chat),
    letGo: (chat: string): unknown => held.delete(chat),
    rest,
    note,

    /** The time of the newest draft that the words here have followed. */
    follows: (chat: string): number => untold.heardBefore(chat, "draft") ?? heard.get(chat) ?? 0,

    /** Another window has heard of the drafts until then. */
    skip(chat: string, t: number, text: string): void {
      heard.set(chat, Math.max(newest(chat), t));
      if (text && text === beside.get(chat)?.text) beside.delete(chat);
    },

    /** Tells what the gateway should have taken by now, or all that it has not. */
    async tellLate(all: boolean): Promise<void> {
      for (const { chat, subject } of untold.late(all)) {
        if (subject === "draft" && (resting.has(chat) || beside.has(chat))) continue;
        const change = untold.stored(chat, subject);
        if (change) await page.tell(chat, change);
      }
    },

    /** The gateway's draft. */
    hear(chat: string, draft: Told): void {
      const own = draft.device === device;
      if (own && draft.text) held.set(chat, trimmed(draft.text));
      else held.delete(chat);
      // Two Macs may be back at the same moment: whoever has heard of a draft and goes on with it takes longer.
      const since = draft.t - (number(readJson(storage, toldKey + chat)) ?? 0);
      const apart = !own && since >= 0 && since < rests;
      if (own) write(storage, toldKey + chat, String(draft.t));
      if (draft.t <= newest(chat) && !apart) return;
      if (apart && holdsWords(chat)) note(chat);
      heard.set(chat, draft.t);
      beside.delete(chat);
      const { text, reply } = page.written(chat);
      const same = draft.text === text;
      if (own) return void (same && equal(draft.reply, reply) && untold.settle(chat, "draft"));
      if (same || !untold.waits(chat, "draft") || !holdsWords(chat)) take(chat, draft);
      else if (draft.text.trim()) beside.set(chat, draft);
    },

    /** The gateway was left. */
    clear(): void {
      for (const cancel of resting.values()) cancel();
      for (const table of [heard, held, beside, resting]) table.clear();
      removeUnder(storage, toldKey);
    },
  };
}
