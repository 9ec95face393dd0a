import {
  groupAdded,
  groupDeleted,
  pinsOf,
  pinToggled,
  placed,
  ranked,
} from "../../src/renderer/app/chats/arrangement.ts";
import type { SidebarGroup } from "../../src/renderer/app/chats/prefs.ts";
import { keepPrefs } from "../../src/renderer/app/chats/prefs.ts";
import type { SeenMark, ToldSeen } from "../../src/renderer/app/chats/shared-marks.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { lineAt, seenLine } from "../../src/renderer/app/model/status.ts";
import { gatewayTable } from "../../src/renderer/app/surroundings/gateway.ts";
import { readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { namedTexts, text } from "../../src/shared/read.ts";
import { type Core, tellUnanswered } from "./core.ts";
import type { Shared } from "./shared.ts";
import type { Prefs } from "./state.ts";

const seenKey = "halvex.seen";

export const loadSeen = (storage: Core["storage"]) => namedTexts(readJson(storage, seenKey));

/** The person's preferences, the arrangement of the list among them, and what they have seen. */
export function createMarks(core: Core & Shared) {
  const prefs = () => core.snapshot().prefs;
  const groups = (): SidebarGroup[] => prefs().groups ?? [];

  function setPrefs(change: Partial<Prefs>): void {
    keepPrefs(core.storage, change);
    core.patch({ prefs: { ...prefs(), ...change } });
    if (change.notify && core.view.mayNotify() === "default") core.view.askToNotify();
  }

  const changeGroup = (id: string, change: (group: SidebarGroup) => Partial<SidebarGroup>) =>
    setPrefs({
      groups: groups().map((group) => (group.id === id ? { ...group, ...change(group) } : group)),
    });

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

  const moveTo = (id: string, group?: string) => setPrefs(placed(core.snapshot(), id, group));

  return {
    setPrefs,
    pinned: () => pinsOf(core.snapshot()),
    togglePin: (id: string) => setPrefs(pinToggled(core.snapshot(), id)),
    arrange: <T extends { id: string }>(list: readonly T[]): T[] => ranked(list, prefs().order),
    /** Into the pins, the loose ones ("loose") or the group of that id; without `before` to the end. */
    place: (id: string, target: string, before?: string) =>
      setPrefs(placed(core.snapshot(), id, target, before)),
    groups,
    groupOf: (id: string) => groups().find(({ bots }) => bots.includes(id)),
    newGroup(id?: string): string {
      const group = core.uuid().slice(0, 8);
      setPrefs(groupAdded(prefs(), group, "新分组"));
      if (id !== undefined) moveTo(id, group);
      return group;
    },
    moveTo,
    renameGroup(group: string, typed: string): void {
      const name = text(typed, 24);
      if (name) changeGroup(group, () => ({ name }));
    },
    foldGroup: (group: string) => changeGroup(group, ({ folded }) => ({ folded: !folded })),
    deleteGroup: (group: string) => setPrefs(groupDeleted(prefs(), group)),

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
