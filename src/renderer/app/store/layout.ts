import type { SidebarLayout } from "../../../shared/cloud/bots.ts";
import { isOwner } from "../../../shared/link.ts";
import { number, type Raw, record, string, text, written } from "../../../shared/read.ts";
import {
  groupAdded,
  groupDeleted,
  pinsOf,
  pinToggled,
  placed,
  primaryChanged,
  ranked,
  sectionShifted,
  sectionsOf,
} from "../chats/arrangement.ts";
import { arrangedKey, keepPrefs, layoutOf, loadPrefs } from "../chats/prefs.ts";
import { readJson, write } from "../surroundings/surroundings.ts";
import type { Arranging, Listing } from "./concerns.ts";
import type { Core } from "./core.ts";
import type { Layout, Prefs, SidebarGroup } from "./state.ts";
import { type Note, undertake } from "./undertakings.ts";

const path = "/session/layout";
const offeredKey = "halvex.layout.migrated";
const rests = 400;

/** What this device knows of the service's layout, also in its next window. */
interface Known {
  rev: number;
  /** The arrangement here has changed since. */
  changed?: boolean;
  /** What was sent last, as long as nobody heard whether it arrived. */
  offered?: string;
}

const textOf = ({ pins = [], hidden = [], groups = [], order = [], looseAt }: Layout): string =>
  JSON.stringify({
    pins,
    hidden,
    groups: groups.map(({ id, name, bots }) => ({ id, name, bots })),
    order,
    looseAt,
  });

const layoutKeys: readonly (keyof Layout)[] = ["pins", "hidden", "groups", "order", "looseAt"];

/** `before`: who gives its pin to the new one; by the end a listing may have told of that already. */
async function changePrimary(store: Core & Arranging, bot: string, before?: string): Promise<void> {
  await store.host.session("/session/bots/primary", { method: "POST", body: { id: bot } });
  store.setPrefs(primaryChanged({ ...store.snapshot(), defaultId: before }, bot));
  store.patch({ defaultId: bot });
}

/** Ends what another window has begun so. */
export async function goOnChangingPrimary(
  store: Core & Arranging & Listing,
  { bot, before }: Raw,
  _: Note,
  late: boolean,
): Promise<void> {
  await store.refresh();
  const there = store.snapshot().bots.some(({ id }) => id === bot);
  if (there && !late) await changePrimary(store, string(bot), written(before));
}

export function createArranging(store: Core & Arranging): Arranging {
  const { host, clock, storage, view, work } = store;
  /** The last layout that the service and this window had in common. */
  let common = "";
  let dirty = false;
  let pushing = false;
  let cancel = () => {};
  /** An arrangement that the service did not take is sent once more. */
  let again = false;

  const known = (): Partial<Known> => record(readJson(storage, arrangedKey));
  const know = (now: Partial<Known>): boolean => write(storage, arrangedKey, JSON.stringify(now));

  /** The service keeps its owner's arrangement. */
  const isGuest = (): boolean => !isOwner(store.snapshot().link);
  const prefs = () => store.snapshot().prefs;
  const groups = () => prefs().groups ?? [];
  const changeGroup = (id: string, change: (group: SidebarGroup) => Partial<SidebarGroup>) =>
    store.setPrefs({
      groups: groups().map((group) => (group.id === id ? { ...group, ...change(group) } : group)),
    });

  /** Nothing when the service has no answer, or when that is no longer about these Bots. */
  async function ask(init?: { method: "PUT"; body: { baseRev: number; layout: SidebarLayout } }) {
    const { gateway } = work;
    const answer = record(
      await (init ? host.session(path, init) : host.session(path)).catch(() => undefined),
    );
    const rev = number(answer.rev);
    return rev === undefined || work.gateway !== gateway ? undefined : { ...answer, rev };
  }

  function adopt(answer: { rev: number }): void {
    const { pins, hidden, groups: told, order, looseAt } = layoutOf(answer);
    const folded = new Set(loadPrefs(storage).groups?.flatMap((group) => (group.folded ? group.id : [])));
    const change = {
      pins: answer.rev === 0 ? undefined : pins,
      hidden,
      order,
      looseAt,
      groups: told?.map(({ id, name, bots }) => ({
        id,
        name,
        bots,
        ...(folded.has(id) && { folded: true }),
      })),
    };
    const heard = work.layoutRev !== -1;
    work.layoutRev = answer.rev;
    keepPrefs(storage, change);
    store.patch(({ prefs }) => ({ prefs: { ...prefs, ...change } }));
    common = textOf(store.layoutBody());
    know({ rev: answer.rev });
    again = false;
    if (heard) store.tell("arranged", undefined);
  }

  return {
    setPrefs(change) {
      const named = Object.keys(change) as (keyof Prefs)[];
      const prefs = { ...store.snapshot().prefs, ...change };
      keepPrefs(storage, change);
      store.patch({ prefs });
      if (named.some((name) => layoutKeys.includes(name as keyof Layout))) {
        know({ ...known(), changed: true });
        if (work.layoutRev >= 0) store.queueLayout();
      }
      if (change.notify && view.mayNotify() !== "denied") view.askToNotify();
    },

    async syncLayout() {
      if (isGuest() || dirty || pushing) return;
      const answer = await ask();
      if (!answer || dirty || pushing) return;
      const { rev } = answer;
      if (rev === 0 && work.layoutRev < 0 && storage.getItem(offeredKey) === null) {
        write(storage, offeredKey, "1");
        work.layoutRev = 0;
        const { groups, pins, hidden, order } = prefs();
        if (groups?.length || pins || hidden?.length || order?.length) return store.queueLayout(0);
      }
      if (rev === work.layoutRev) return;
      const text = textOf(layoutOf(answer));
      const { rev: before, changed, offered } = known();
      const elsewhere = rev !== before && text !== offered;
      if (work.layoutRev < 0 && (changed || offered !== undefined) && !elsewhere) {
        // The main window has the arrangement.
        if (store.quiet) return;
        work.layoutRev = rev;
        common = text;
        return store.queueLayout(0);
      }
      adopt(answer);
    },

    async pushLayout() {
      if (isGuest() || pushing || !dirty) return;
      const layout = store.layoutBody();
      const text = textOf(layout);
      const before = work.layoutRev;
      dirty = false;
      if (text === common && before > 0) {
        know({ rev: before });
        return;
      }
      pushing = true;
      know({ rev: before, offered: text });
      const answer = await ask({ method: "PUT", body: { baseRev: Math.max(0, before), layout } });
      pushing = false;
      if (work.layoutRev !== before) return;
      if (answer) {
        work.layoutRev = answer.rev;
        common = text;
        again = false;
        know({ rev: answer.rev, changed: known().changed });
        return store.pushLayout();
      }
      work.layoutRev = -2;
      if (again) know({ rev: before });
      again = !again;
      dirty = false;
      await store.syncLayout();
    },

    queueLayout(delay = rests) {
      dirty = true;
      cancel();
      cancel = clock.after(delay, store.pushLayout);
    },

    layoutBody() {
      const { hidden = [], order = [], looseAt } = prefs();
      return {
        pins: prefs().pins ?? store.pinned(),
        hidden,
        groups: groups().map(({ id, name, bots }) => ({ id, name, bots })),
        order,
        ...(looseAt !== undefined && { looseAt }),
      };
    },

    pinned: () => pinsOf(store.snapshot()),
    arrange: (list) => ranked(list, prefs().order),
    groups,
    groupOf: (bot) => groups().find(({ bots }) => bots.includes(bot)),
    sections: () => sectionsOf(prefs()),

    togglePin: (bot) => store.setPrefs(pinToggled(store.snapshot(), bot)),
    place: (bot, zone, before) => store.setPrefs(placed(store.snapshot(), bot, zone, before)),
    moveTo: (bot, group) => store.setPrefs(placed(store.snapshot(), bot, group)),
    shiftSection: (section, delta) => store.setPrefs(sectionShifted(prefs(), section, delta)),

    newGroup(bot) {
      const id = store.uuid().slice(0, 8);
      store.setPrefs(groupAdded(prefs(), id));
      if (bot !== undefined) store.moveTo(bot, id);
      return id;
    },

    renameGroup(group, typed) {
      const name = text(typed, 24);
      if (name) changeGroup(group, () => ({ name }));
    },

    foldGroup: (group) => changeGroup(group, ({ folded }) => ({ folded: !folded })),
    deleteGroup: (group) => store.setPrefs(groupDeleted(prefs(), group)),

    setPrimary(bot) {
      const { defaultId: before } = store.snapshot();
      return undertake(store, "primary", { bot, before }, () => changePrimary(store, bot, before));
    },
  };
}
