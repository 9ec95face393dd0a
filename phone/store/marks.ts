import { ask } from "../../src/renderer/app/chats/ask.ts";
import { createLayout } from "../../src/renderer/app/chats/layout.ts";
import type { SeenMark, ToldSeen } from "../../src/renderer/app/chats/shared-marks.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { lineAt, seenLine } from "../../src/renderer/app/model/status.ts";
import { presenceDevice } from "../../src/renderer/app/surroundings/device.ts";
import { gatewayTable } from "../../src/renderer/app/surroundings/gateway.ts";
import { entriesUnder, readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { isOwner } from "../../src/shared/link.ts";
import { namedTexts, record } from "../../src/shared/read.ts";
import { type Core, isLinked, tellUnanswered } from "./core.ts";

const seenKey = "halvex.seen";

/** What an earlier version left was taken over chat by chat. */
export const loadSeen = (storage: Core["storage"]) =>
  namedTexts({
    ...Object.fromEntries(entriesUnder(storage, `${seenKey}.`)),
    ...record(readJson(storage, seenKey)),
  });

/** The person's preferences, the arrangement of the list among them, and what they have seen. */
export function createMarks(core: Core) {
  function setSeen(chat: string, line: string): void {
    const { seen } = core.snapshot();
    if (seen[chat] === line) return;
    const next = { ...seen, [chat]: line };
    write(core.storage, seenKey, JSON.stringify(next));
    core.patch({ seen: next });
  }

  /** By chat: what the gateway tells of the person's other devices, and what it is yet to hear of this one. */
  const elsewhere = gatewayTable<ToldSeen>();
  const untold = gatewayTable<SeenMark>();
  /** What the person calls unread stays so, also on the screen, until it is opened or written in. */
  const leftUnread = gatewayTable<true>();
  /** Chats that nobody has opened here: they count as seen. */
  const assumed = gatewayTable<true>();

  async function tellSeen(): Promise<void> {
    if (!isLinked(core) || !isOwner(core.snapshot().link)) return;
    const device = presenceDevice(core);
    for (const [chat, seen] of untold) {
      const answer = await ask(core, "halvex.chat.patch", { chat, device, seen });
      if (answer !== undefined && untold.get(chat) === seen) untold.delete(chat);
    }
  }

  function tell(chat: string, seen: SeenMark): void {
    untold.set(chat, seen);
    elsewhere.set(chat, { ...seen, t: elsewhere.get(chat)?.t ?? 0 });
    void tellSeen();
  }

  /** Another device may know of lines that are yet to come here. */
  function applySeen(chat: string): void {
    const { seen, lines } = core.snapshot();
    const [mark, last, all = []] = [elsewhere.get(chat), seen[chat], lines[chat]];
    if (!mark || all.length === 0) return;
    const placeOf = (line: string) => all.findLastIndex(({ id }) => id === line);
    const next = seenLine(all, mark.at);
    if (mark.unread) leftUnread.set(chat, true);
    const known = last !== undefined && !assumed.has(chat);
    if (known && !mark.unread && placeOf(next) <= placeOf(last)) return;
    assumed.delete(chat);
    setSeen(chat, next);
  }

  return {
    ...createLayout(core, { groupName: "新分组" }),

    setSeen,
    applySeen,
    tellSeen,

    readElsewhere(chat: string, mark: ToldSeen): void {
      if (untold.has(chat) || mark.t <= (elsewhere.get(chat)?.t ?? 0)) return;
      elsewhere.set(chat, mark);
      applySeen(chat);
    },

    staysUnread: (chat: string): boolean => leftUnread.has(chat),

    markSeen(chat: string): void {
      const { seen, lines, selection, covered } = core.snapshot();
      tellUnanswered(core, chat);
      const before = seen[chat];
      const last = lines[chat]?.at(-1);
      const unread = elsewhere.get(chat)?.unread;
      leftUnread.delete(chat);
      if (!last || (last.id === before && !assumed.has(chat))) return;
      setSeen(chat, last.id);
      // The person's own lines may bear this device's time.
      const at = lines[chat]?.findLast((line) => line.role !== "user" && line.at)?.at;
      // What was there before this phone came is no news to the others.
      const old = before === undefined && (selection !== chat || covered);
      if (old) assumed.set(chat, true);
      else assumed.delete(chat);
      // A room's marks stay on each device, unless one calls it unread.
      if (old || at === undefined || (isRoom(chat) && !unread)) return;
      tell(chat, { at });
    },
    markUnread(chat: string): void {
      const lines = core.snapshot().lines[chat] ?? [];
      const last = lines.findLastIndex(({ role }) => role === "bot");
      if (last < 0) return;
      const before = lines[last - 1]?.id;
      leftUnread.set(chat, true);
      setSeen(chat, before ?? "start");
      const at = before === undefined ? 1 : lineAt(lines, before);
      if (at !== undefined) tell(chat, { at, unread: true });
    },
  };
}

export type Marks = ReturnType<typeof createMarks>;
