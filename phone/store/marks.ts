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
import { readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { record, text } from "../../src/shared/read.ts";
import type { Core } from "./core.ts";
import type { Prefs } from "./state.ts";

const seenKey = "halvex.seen";

export const loadSeen = (storage: Core["storage"]): Record<string, string> =>
  Object.fromEntries(
    Object.entries(record(readJson(storage, seenKey))).filter(
      (entry): entry is [string, string] => typeof entry[1] === "string",
    ),
  );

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

    markSeen(chat: string): void {
      const last = core.snapshot().lines[chat]?.at(-1);
      if (last) setSeen(chat, last.id);
    },
    markUnread(chat: string): void {
      const lines = core.snapshot().lines[chat] ?? [];
      const last = lines.findLastIndex(({ role }) => role === "bot");
      if (last >= 0) setSeen(chat, lines[last - 1]?.id ?? "start");
    },
  };
}

export type Marks = ReturnType<typeof createMarks>;
