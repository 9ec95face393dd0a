import type { SidebarLayout } from "../../../shared/cloud/bots.ts";
import { isOwner } from "../../../shared/link.ts";
import { number, type Raw, record, string, written } from "../../../shared/read.ts";
import { pinsOf, primaryChanged } from "../chats/arrangement.ts";
import { createLayout } from "../chats/layout.ts";
import { keepPrefs, type Layout, layoutOf } from "../chats/prefs.ts";
import { equal } from "../model/same.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { readJson, write } from "../surroundings/surroundings.ts";
import type { Arranging, Listing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type Note, undertake } from "./undertakings.ts";

const path = "/session/layout";
/** The service's last revision that this Mac knows, and how the list stood here then. */
const arrangedKey = "halvex.arranged";
const offeredKey = "halvex.layout.migrated";
const rests = 400;
const looksEvery = 20_000;

/** What of it all Macs share. */
const shared = ({ pins, hidden = [], groups = [], order = [], looseAt }: Layout): Layout => ({
  ...(pins && { pins }),
  hidden,
  groups: groups.map(({ id, name, bots }) => ({ id, name, bots })),
  order,
  ...(looseAt !== undefined && { looseAt }),
});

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
  const { host, clock, storage, view, work, snapshot } = store;
  let cancel = () => {};
  /** What was sent last, as long as nobody heard whether it arrived. */
  let sent: Layout | undefined;

  const know = (rev: number, layout: Layout) => write(storage, arrangedKey, JSON.stringify({ rev, layout }));

  /** Nothing when the service has no answer, or when that is no longer about these Bots. */
  async function ask(init?: { method: "PUT"; body: { baseRev: number; layout: SidebarLayout } }) {
    const { gateway } = work;
    const answer = await (init ? host.session(path, init) : host.session(path)).catch(() => undefined);
    const rev = number(record(answer).rev);
    return rev === undefined || work.gateway !== gateway ? undefined : { rev, layout: layoutOf(answer) };
  }

  function adopt({ pins, hidden, groups, order, looseAt }: Layout): void {
    const { prefs } = snapshot();
    const folded = new Set(prefs.groups?.flatMap((group) => (group.folded ? group.id : [])));
    const kept = groups?.map((group) => ({ ...group, ...(folded.has(group.id) && { folded: true }) }));
    const change = { pins, hidden, groups: kept, order, looseAt };
    keepPrefs(storage, change);
    store.patch({ prefs: { ...prefs, ...change } });
  }

  /** What was arranged here goes to the service, unless another Mac was faster: then the service's holds. */
  const sync = singleFlight(async () => {
    if (store.quiet || !snapshot().listed || !isOwner(snapshot().link)) return;
    const answer = await ask();
    if (!answer) return;
    const { rev } = answer;
    const here = shared(snapshot().prefs);
    // An empty service gets what was arranged here before.
    if (rev === 0 && storage.getItem(offeredKey) === null) know(0, shared({}));
    write(storage, offeredKey, "1");
    const there = shared(rev === 0 ? {} : answer.layout);
    if (equal(sent, there)) know(rev, there);
    sent = undefined;
    const known = record(readJson(storage, arrangedKey));
    // A former version kept the arrangement alone.
    const former = "hidden" in known ? shared(layoutOf(known)) : undefined;
    const isNews = former ? !equal(former, there) : known.rev !== rev;
    if (isNews) {
      if (!equal(there, here)) adopt(there);
      know(rev, there);
      if (known.rev !== undefined) store.tell("arranged", undefined);
    } else if (!equal(here, former ?? known.layout)) {
      sent = { ...here, pins: here.pins ?? pinsOf(snapshot()) };
      const taken = await ask({ method: "PUT", body: { baseRev: rev, layout: sent } });
      if (!taken) return;
      sent = undefined;
      know(taken.rev, here);
    }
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

  return {
    ...createLayout(store, {
      onChange(change) {
        if (Object.keys(layoutOf(change)).length === 0) return;
        cancel();
        cancel = clock.after(rests, look);
      },
    }),
    syncLayout: () => sync(),
    /** What was arranged for its chats is nothing to the next one. */
    forgetLayout() {
      storage.removeItem(arrangedKey);
      write(storage, offeredKey, "1");
    },

    setPrimary(bot) {
      const { defaultId: before } = snapshot();
      return undertake(store, "primary", { bot, before }, () => changePrimary(store, bot, before));
    },
  };
}
