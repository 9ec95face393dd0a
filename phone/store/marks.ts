import { createLayout } from "../../src/renderer/app/chats/layout.ts";
import type { SeenMark, ToldSeen } from "../../src/renderer/app/chats/shared-marks.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { lineAt, seenLine } from "../../src/renderer/app/model/status.ts";
import { gatewayTable } from "../../src/renderer/app/surroundings/gateway.ts";
import { readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { namedTexts } from "../../src/shared/read.ts";
import { type Core, tellUnanswered } from "./core.ts";
import type { Shared } from "./shared.ts";

const seenKey = "halvex.seen";

export const loadSeen = (storage: Core["storage"]) => namedTexts(readJson(storage, seenKey));

/** The person's preferences, the arrangement of the list among them, and what they have seen. */
export function createMarks(core: Core & Shared) {
  function setSeen(chat: string, line: string): void {
    const { seen } = core.snapshot();
    if (seen[chat] === line) return;
    const next = { ...seen, [chat]: line };
    write(core.storage, seenKey, JSON.stringify(next));
    core.patch({ seen: next });
  }

  /** By chat: what the gateway tells of the person's other devices. */
  const elsewhere = gatewayTable<ToldSeen>();
  /** What the person calls unread stays so, also on the screen, until it is opened or written in. */
  const leftUnread = gatewayTable<true>();
  /** Chats that nobody has opened here: they count as seen. */
  const assumed = gatewayTable<true>();

  function tell(chat: string, seen: SeenMark): void {
    elsewhere.set(chat, { ...seen, t: elsewhere.get(chat)?.t ?? 0 });
    void core.tellChange(chat, { seen });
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

    readElsewhere(chat: string, mark: ToldSeen): void {
      if (core.isUntold(chat, "seen") || mark.t <= (elsewhere.get(chat)?.t ?? 0)) return;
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
