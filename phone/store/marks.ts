import {
  groupAdded,
  groupDeleted,
  pinsOf,
  pinToggled,
  placed,
  ranked,
} from "../../src/renderer/app/chats/arrangement.ts";
import { ask } from "../../src/renderer/app/chats/ask.ts";
import type { SidebarGroup } from "../../src/renderer/app/chats/prefs.ts";
import { keepPrefs } from "../../src/renderer/app/chats/prefs.ts";
import { isRoom } from "../../src/renderer/app/model/rooms.ts";
import { seenLine } from "../../src/renderer/app/model/status.ts";
import { presenceDevice } from "../../src/renderer/app/surroundings/device.ts";
import { gatewayTable } from "../../src/renderer/app/surroundings/gateway.ts";
import { readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { isOwner } from "../../src/shared/link.ts";
import { namedTexts, text } from "../../src/shared/read.ts";
import { type Core, isLinked } from "./core.ts";
import type { Prefs } from "./state.ts";

const seenKey = "halvex.seen";

export const loadSeen = (storage: Core["storage"]) => namedTexts(readJson(storage, seenKey));

/** The person's preferences, the arrangement of the list among them, and what they have seen. */
export function createMarks(core: Core) {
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

  /** By chat: up to which time the person has read it on another device, and what that is yet to hear of this one. */
  const elsewhere = gatewayTable<number>();
  const untold = gatewayTable<number>();
  /** Chats that nobody has opened here: they count as seen. */
  const assumed = gatewayTable<true>();

  async function tellSeen(): Promise<void> {
    if (!isLinked(core) || !isOwner(core.snapshot().link)) return;
    const device = presenceDevice(core);
    for (const [chat, at] of untold) {
      const answer = await ask(core, "halvex.chat.patch", { chat, device, seen: { at } });
      if (answer !== undefined && untold.get(chat) === at) untold.delete(chat);
    }
  }

  /** Another device may know of lines that are yet to come here. */
  function applySeen(chat: string): void {
    const { seen, lines } = core.snapshot();
    const [at, last, all = []] = [elsewhere.get(chat), seen[chat], lines[chat]];
    if (at === undefined || last === undefined) return;
    const placeOf = (line: string) => all.findLastIndex(({ id }) => id === line);
    const next = seenLine(all, at);
    if (placeOf(next) > placeOf(last)) setSeen(chat, next);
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
    tellSeen,

    readElsewhere(chat: string, at: number): void {
      elsewhere.set(chat, at);
      applySeen(chat);
    },

    markSeen(chat: string): void {
      const { seen, lines, selection, covered } = core.snapshot();
      const before = seen[chat];
      const last = lines[chat]?.at(-1);
      if (!last || (last.id === before && !assumed.has(chat))) return;
      setSeen(chat, last.id);
      // The person's own lines may bear this device's time.
      const at = lines[chat]?.findLast((line) => line.role !== "user" && line.at)?.at;
      // What was there before this phone came is no news to the others.
      const old = before === undefined && (selection !== chat || covered);
      if (old) assumed.set(chat, true);
      else assumed.delete(chat);
      // A room's marks stay on each device.
      if (old || at === undefined || isRoom(chat)) return;
      untold.set(chat, at);
      void tellSeen();
    },
    markUnread(chat: string): void {
      const lines = core.snapshot().lines[chat] ?? [];
      const last = lines.findLastIndex(({ role }) => role === "bot");
      if (last >= 0) setSeen(chat, lines[last - 1]?.id ?? "start");
    },
  };
}

export type Marks = ReturnType<typeof createMarks>;
