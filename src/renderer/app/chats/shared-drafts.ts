import type { Clock } from "../../../shared/clock.ts";
import { number, shape, worded } from "../../../shared/read.ts";
import { isRoom } from "../model/rooms.ts";
import { trimmed } from "../model/text.ts";
import { presenceDevice } from "../surroundings/device.ts";
import type { PageStorage } from "../surroundings/surroundings.ts";
import { loadDraft, loadDrafts, type Quote, quoteFrom } from "./drafts.ts";
import type { ChatChange, DraftChange, Untold } from "./untold.ts";

const rests = 1500;
/** So long after the last key the composer is still the person's. */
const typing = 4000;
/** Other devices ask for news of the chats more often. */
const heardAfter = 6000;
/** So long whoever sends may still mean what stood there before. */
const settling = 400;

/** What stands in a composer. */
interface Written {
  text: string;
  reply?: Quote;
}

/** A draft as the gateway tells it. */
export const readDraft = shape({ text: worded, reply: quoteFrom, t: number, device: worded });
type Told = Omit<ReturnType<typeof readDraft>, "t"> & { t: number };

interface Page {
  clock: Clock;
  storage: PageStorage;
  uuid(): string;
  isLinked(): boolean;
  written(chat: string): Written;
  /** When the person last typed there. */
  typedAt(chat: string): number | undefined;
  /** The composer holds an older message, which is the draft of no other device. */
  isRewritten(chat: string): boolean;
  tell(chat: string, change: ChatChange): unknown;
  /** Chats into whose draft messages came back, to what stands there behind them that anybody may write anew. */
  cameBack: Map<string, string>;
  /** Shows the person what stands in no composer here any more. */
  keepInSight(chat: string, words: string): void;
}

/** What stands in a person's composers, on all of their devices. */
export function createSharedDrafts(page: Page, untold: Untold) {
  const { clock, storage, cameBack } = page;
  const device = presenceDevice(page);
  /** The time of the newest draft that was taken into account. */
  const newest = new Map(
    Object.entries(loadDrafts(storage)).map(([chat, { t }]) => [chat, Math.min(t, clock.now())]),
  );
  /** By chat: this device's own draft as the gateway has it. */
  const held = new Map<string, string>();
  /** By chat: when the gateway got that. */
  const toldAt = new Map<string, number>();
  /** By chat: when another device's words took the place of what stood in the composer. */
  const cameAt = new Map<string, number>();
  /** Drafts that are about to be sent. */
  const resting = new Map<string, () => void>();
  /** By chat: when all devices know what stood in the composer before this one changed it. */
  const heardAt = new Map<string, number>();

  /** What another device wrote in a room's composer, where this one begins to change it. */
  function receivedIn(chat: string): DraftChange | undefined {
    if (untold.of(chat, "draft")) return undefined;
    const { text = "", reply } = (isRoom(chat) && loadDraft(storage, chat)) || {};
    return text && trimmed(text) !== held.get(chat) ? { draft: { text, reply } } : undefined;
  }

  /**
   * Words that came back to a room's composer are given up only for a device that has told of them. Who changes what
   * another device wrote tells of that first, and of the change once the others have heard.
   */
  function tellReceived(chat: string): boolean {
    const known = untold.of(chat, "draft");
    if (!known?.received || !page.isLinked()) return false;
    void page.tell(chat, known.received);
    untold.goesOn(chat, known);
    heardAt.set(chat, clock.now() + heardAfter);
    return true;
  }

  /** The draft is told once nobody has changed it for a moment. */
  function rest(chat: string): void {
    resting.get(chat)?.();
    resting.set(
      chat,
      clock.after(Math.max(rests, (heardAt.get(chat) ?? 0) - clock.now()), () => {
        resting.delete(chat);
        if (tellReceived(chat)) return rest(chat);
        const own = page.isRewritten(chat) ? untold.of(chat, "draft")?.change : { draft: page.written(chat) };
        if (own && "draft" in own) page.tell(chat, own);
      }),
    );
  }

  /** Words stand in a composer once, or before the person's eyes. */
  function keepInSight(chat: string, words: string, beside: string, why: string): void {
    if (words.trim() && !beside.includes(words.trim())) page.keepInSight(chat, `${why}${words.trim()}`);
  }

  return {
    held: (chat: string): string | undefined => held.get(chat),
    letGo: (chat: string): unknown => held.delete(chat),
    rest,

    /** What stands in the composer was changed here. */
    note(chat: string): void {
      untold.note(chat, { draft: page.written(chat) }, clock.now(), receivedIn(chat));
      tellReceived(chat);
    },

    /** Tells what the gateway should have taken by now, or all that it has not. */
    async tellLate(all: boolean): Promise<void> {
      for (const { chat, subject } of untold.late(all)) {
        const isDraft = subject === "draft";
        if (isDraft && resting.has(chat)) continue;
        const change = untold.stored(chat, subject);
        if (change && isDraft && tellReceived(chat)) rest(chat);
        else if (change) await page.tell(chat, change);
      }
    },

    /** Another window of this device has written it. */
    skip: (chat: string, t: number): unknown => newest.set(chat, t),

    /** The gateway's draft; answers it where it is to stand in the composer. One that is passed over never comes back. */
    hear(chat: string, draft: Told): Told | undefined {
      const known = untold.of(chat, "draft");
      // Others have changed it, too: this device doesn't know their words.
      if (known?.received && draft.text !== known.received.draft.text) known.received = undefined;
      if (draft.device === device && draft.text) held.set(chat, trimmed(draft.text));
      else held.delete(chat);
      if (draft.t <= (newest.get(chat) ?? 0)) return undefined;
      newest.set(chat, draft.t);
      const last = toldAt.get(chat) ?? Number.NEGATIVE_INFINITY;
      if (draft.device === device) toldAt.set(chat, draft.t);
      else toldAt.delete(chat);
      if (draft.device === device) return undefined;

      const rewritten = page.isRewritten(chat);
      const own = rewritten ? "" : page.written(chat).text;
      const typed = rewritten ? 0 : (page.typedAt(chat) ?? 0);
      const free =
        draft.t > (known?.at ?? 0) && Math.abs(clock.now() - typed) >= typing && !resting.has(chat);
      // Who sends something elsewhere has not thrown away what was written here meanwhile.
      const sent = known && own.trim() && !draft.text.trim();
      if (!free || sent) {
        keepInSight(chat, draft.text, own, "在另一台设备上也写了：");
        return undefined;
      }
      const unread = known ?? draft.t - last < heardAfter;
      if (unread && draft.text.trim() && !cameBack.has(chat))
        keepInSight(chat, own, draft.text, "换成了在另一台设备上写的，这里原来写着：");
      if (draft.text !== own) cameAt.set(chat, clock.now());
      return draft;
    },

    justCame: (chat: string): boolean =>
      clock.now() - (cameAt.get(chat) ?? Number.NEGATIVE_INFINITY) < settling,

    /** A message that came back unsent outlives, with all that was changed in it, what another device writes there. */
    withReturned(chat: string, text: string): string {
      const behind = cameBack.get(chat);
      if (behind === undefined) return text;
      const draft = page.written(chat).text;
      const own = (draft.endsWith(behind) ? draft.slice(0, draft.length - behind.length) : draft).trim();
      // A device that tells of it has it.
      if (text.includes(own)) cameBack.delete(chat);
      else cameBack.set(chat, text);
      return text.includes(own) ? text : [own, text].filter(Boolean).join("\n\n");
    },

    /** The gateway was left. */
    clear(): void {
      for (const cancel of resting.values()) cancel();
      for (const table of [newest, held, toldAt, cameAt, resting, heardAt]) table.clear();
    },
  };
}
