import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import type { SidebarLayout } from "../../../shared/cloud/bots.ts";
import { isOwner } from "../../../shared/link.ts";
import { number, record, text } from "../../../shared/read.ts";
import type { LinkState } from "../../../shared/records.ts";
import { equal } from "../model/same.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { type KeyStorage, readJson, write } from "../surroundings/surroundings.ts";
import type { PageWindow } from "../surroundings/window.ts";
import {
  type Arranged,
  groupAdded,
  groupDeleted,
  joined,
  pinsOf,
  pinToggled,
  placed,
  ranked,
  sectionShifted,
  sectionsOf,
  type Zone,
} from "./arrangement.ts";
import { keepPrefs, type Layout, layoutOf, type Prefs, type SidebarGroup } from "./prefs.ts";

const path = "/session/layout";
/** The last arrangement that the service and this device had in common. */
const commonKey = "halvex.arranged";
const offeredKey = "halvex.layout.migrated";
const rests = 400;
const looksEvery = 20_000;

interface Page {
  host: Pick<Host, "session">;
  clock: Clock;
  storage: KeyStorage;
  view: PageWindow;
  uuid(): string;
  work: { readonly gateway: symbol };
  snapshot(): Arranged & { prefs: Prefs; link: LinkState; listed: boolean };
  patch(change: { prefs: Prefs }): void;
}

interface Ways {
  /** Another window of this device speaks with the service. */
  quiet?: boolean;
  /** At its first contact this device adds what it has to the arrangement that is there. */
  adds?: boolean;
  /** What a new group is called. */
  groupName?: string;
  /** The list was arranged anew elsewhere. */
  onNews?(): void;
}

/** What of it all devices share. */
const shared = ({ pins, hidden = [], groups = [], order = [], looseAt }: Layout): Layout => ({
  ...(pins && { pins }),
  hidden,
  groups: groups.map(({ id, name, bots }) => ({ id, name, bots })),
  order,
  ...(looseAt !== undefined && { looseAt }),
});

/** Groups of one name on two devices are one. */
function named(layout: Layout, like: Layout): Layout {
  const ids = new Map(like.groups?.map(({ name, id }) => [name, id]));
  const idOf = ({ id, name }: SidebarGroup) => {
    const same = ids.get(name) ?? id;
    ids.delete(name);
    return same;
  };
  return { ...layout, groups: layout.groups?.map((group) => ({ ...group, id: idOf(group) })) };
}

/** The person's preferences, and how their list is arranged on all of their devices. */
export function createLayout(page: Page, { quiet = false, adds = false, groupName, onNews }: Ways = {}) {
  const { host, clock, storage, view, work, snapshot } = page;
  /** What was sent last, as long as nobody heard whether it arrived. */
  let offered: Layout | undefined;
  let cancel = () => {};

  const prefs = () => snapshot().prefs;
  const groups = (): SidebarGroup[] => prefs().groups ?? [];

  function keep(change: Partial<Prefs>): void {
    keepPrefs(storage, change);
    page.patch({ prefs: { ...prefs(), ...change } });
  }

  const agree = (layout: Layout) => write(storage, commonKey, JSON.stringify(layout));

  /** Nothing when the service has no answer, or when that is no longer about these Bots. */
  async function ask(init?: { method: "PUT"; body: { baseRev: number; layout: SidebarLayout } }) {
    const { gateway } = work;
    const answer = await (init ? host.session(path, init) : host.session(path)).catch(() => undefined);
    const rev = number(record(answer).rev);
    return rev === undefined || work.gateway !== gateway ? undefined : { rev, layout: layoutOf(answer) };
  }

  /** On first contact: what both begin with. Without it the service's arrangement holds. */
  function begun(rev: number): Layout | undefined {
    if (storage.getItem(offeredKey) !== null || (rev > 0 && !adds)) return undefined;
    write(storage, offeredKey, "1");
    return {};
  }

  function adopt({ pins, hidden, groups: next, order, looseAt }: Layout): void {
    const folded = new Set(groups().flatMap((group) => (group.folded ? group.id : [])));
    const kept = next?.map((group) => ({ ...group, ...(folded.has(group.id) && { folded: true }) }));
    keep({ pins, hidden, groups: kept, order, looseAt });
  }

  const sync = singleFlight(async () => {
    if (quiet || !snapshot().listed || !isOwner(snapshot().link)) return;
    const answer = await ask();
    if (!answer) return;
    const { rev } = answer;
    const there = shared(rev === 0 ? {} : answer.layout);
    const known = readJson(storage, commonKey);
    // The primary Bot is pinned until somebody says otherwise.
    const usual = there.pins && { pins: pinsOf({ ...snapshot(), prefs: {} }) };
    const common = known ? { ...usual, ...shared(layoutOf(known)) } : begun(rev);
    const before = equal(there, offered) ? there : common;
    const here = shared(known ? prefs() : named(prefs(), there));
    const next = before ? shared(joined(before, here, there)) : there;
    if (!equal(next, shared(prefs()))) adopt(next);
    agree(there);
    if (known && !equal(there, before)) onNews?.();
    if (equal(next, there)) return;
    offered = { ...next, pins: next.pins ?? pinsOf(snapshot()) };
    // Where another device was faster, the next look joins both.
    if (await ask({ method: "PUT", body: { baseRev: rev, layout: offered } })) agree(offered);
  });

  const look = () => {
    if (snapshot().link.phase === "ready" && view.visible()) void sync();
  };
  const lookAlways = () => {
    look();
    clock.after(looksEvery, lookAlways);
  };
  clock.after(looksEvery, lookAlways);
  view.onFocus(look);

  function setPrefs(change: Partial<Prefs>): void {
    keep(change);
    if (change.notify && view.mayNotify() !== "denied") view.askToNotify();
    if (Object.keys(layoutOf(change)).length === 0) return;
    cancel();
    cancel = clock.after(rests, look);
  }

  const changeGroup = (id: string, change: (group: SidebarGroup) => Partial<SidebarGroup>) =>
    setPrefs({
      groups: groups().map((group) => (group.id === id ? { ...group, ...change(group) } : group)),
    });

  const place = (id: string, zone?: Zone, before?: string) => setPrefs(placed(snapshot(), id, zone, before));

  return {
    setPrefs,
    /** Brings the arrangement here and that of the other devices together. */
    syncLayout: (): Promise<void> => sync(),
    /** The gateway was left: what was arranged for its chats is nothing to the next one. */
    forgetLayout(): void {
      storage.removeItem(commonKey);
      if (adds) write(storage, offeredKey, "1");
    },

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
