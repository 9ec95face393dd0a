import { text } from "../../../shared/read.ts";
import type { KeyStorage } from "../surroundings/surroundings.ts";
import type { PageWindow } from "../surroundings/window.ts";
import {
  type Arranged,
  groupAdded,
  groupDeleted,
  pinsOf,
  pinToggled,
  placed,
  ranked,
  sectionShifted,
  sectionsOf,
  type Zone,
} from "./arrangement.ts";
import { keepPrefs, type Prefs, type SidebarGroup } from "./prefs.ts";

interface Page {
  storage: KeyStorage;
  view: PageWindow;
  uuid(): string;
  snapshot(): Arranged & { prefs: Prefs };
  patch(change: { prefs: Prefs }): void;
}

interface Ways {
  /** What a new group is called. */
  groupName?: string;
  onChange?(change: Partial<Prefs>): void;
}

/** The person's preferences, and how their list is arranged. */
export function createLayout(page: Page, { groupName, onChange }: Ways = {}) {
  const { storage, view, snapshot } = page;
  const prefs = () => snapshot().prefs;
  const groups = (): SidebarGroup[] => prefs().groups ?? [];

  function setPrefs(change: Partial<Prefs>): void {
    keepPrefs(storage, change);
    page.patch({ prefs: { ...prefs(), ...change } });
    if (change.notify && view.mayNotify() !== "denied") view.askToNotify();
    onChange?.(change);
  }

  const changeGroup = (id: string, change: (group: SidebarGroup) => Partial<SidebarGroup>) =>
    setPrefs({
      groups: groups().map((group) => (group.id === id ? { ...group, ...change(group) } : group)),
    });

  const place = (id: string, zone?: Zone, before?: string) => setPrefs(placed(snapshot(), id, zone, before));

  return {
    setPrefs,

    pinned: () => pinsOf(snapshot()),
    togglePin: (id: string) => setPrefs(pinToggled(snapshot(), id)),
    arrange: <T extends { id: string }>(list: readonly T[]): T[] => ranked(list, prefs().order),
    /** Into the pins, the loose ones ("loose") or the group of that id; without `before` to the end. */
    place: (id: string, zone: Zone, before?: string) => place(id, zone, before),
    moveTo: (id: string, group?: string) => place(id, group),

    groups,
    groupOf: (id: string) => groups().find(({ bots }) => bots.includes(id)),
    newGroup(id?: string): string {
      const group = page.uuid().slice(0, 8);
      setPrefs(groupAdded(prefs(), group, groupName));
      if (id !== undefined) place(id, group);
      return group;
    },
    renameGroup(group: string, typed: string): void {
      const name = text(typed, 24);
      if (name) changeGroup(group, () => ({ name }));
    },
    foldGroup: (group: string) => changeGroup(group, ({ folded }) => ({ folded: !folded })),
    deleteGroup: (group: string) => setPrefs(groupDeleted(prefs(), group)),

    sections: () => sectionsOf(prefs()),
    shiftSection: (section: string, delta: number) => setPrefs(sectionShifted(prefs(), section, delta)),
  };
}
