import { ask } from "../../src/renderer/app/chats/ask.ts";
import { botOf, roomBot } from "../../src/renderer/app/chats/entries.ts";
import { askPrimary } from "../../src/renderer/app/chats/primary.ts";
import { allRoomSeats } from "../../src/renderer/app/chats/sessions.ts";
import type { Bot } from "../../src/renderer/app/model/bots.ts";
import { roomsFrom } from "../../src/renderer/app/model/rooms.ts";
import { equal, sameList } from "../../src/renderer/app/model/same.ts";
import { singleFlight } from "../../src/renderer/app/surroundings/single-flight.ts";
import { wait } from "../../src/shared/clock.ts";
import { record, records, text } from "../../src/shared/read.ts";
import type { Chats } from "./chats.ts";
import { type Core, isLinked, patiently } from "./core.ts";
import type { Marks } from "./marks.ts";

/** So many chats are read at a time, for a phone's connection is narrow. */
const atOnce = 4;
/** So long the others wait for the open one, and the list for the name of the main Bot. */
const headStart = 2000;
/** So long a gateway that could not list its Bots is left alone. */
const troubled = 5000;

/** Which Bots and rooms there are, and which one is open. */
export function createListing(core: Core & Marks & Chats) {
  const { rooms, snapshot, patch } = core;
  let latest: symbol | undefined;
  const hearers: ((bot: Bot) => void)[] = [];
  /** While there is no link nobody tells what is deleted. */
  let deaf = true;
  core.subscribe(() => {
    deaf ||= !isLinked(core);
  });

  /** The chats that were read since the link is there: of those the gateway tells what is new. */
  let read = { link: snapshot().link, chats: new Set<string>() };

  /** Reads every other chat, the open one first. */
  async function loadAll(): Promise<void> {
    const listing = Symbol();
    latest = listing;
    const { selection, bots, link } = snapshot();
    if (read.link !== link) read = { link, chats: new Set() };
    const { chats } = read;
    if (selection !== undefined) await Promise.race([core.load(selection), wait(core.clock, headStart)]);
    const queue = bots.map(({ id }) => id).filter((id) => id !== selection && !chats.has(id));
    const work = async () => {
      for (let id = queue.shift(); id !== undefined && latest === listing; id = queue.shift())
        if (await core.load(id)) chats.add(id);
    };
    await Promise.all(Array.from({ length: atOnce }, work));
  }

  function tellDeleted(id: string): void {
    const bot = snapshot().bots.find((one) => one.id === id);
    if (bot) for (const tell of hearers) tell(bot);
  }

  const refresh: () => Promise<void> = singleFlight(async () => {
    const patient = Promise.race([askPrimary(core.host), wait(core.clock, headStart)]);
    const [answer, seats] = await Promise.all([
      patiently(core, () => ask(core, "agents.list")),
      allRoomSeats(core),
    ]);
    const { agents, defaultId } = record(answer);
    if (!Array.isArray(agents)) {
      if (isLinked(core)) core.clock.after(troubled, refresh);
      return;
    }
    const told = ((await patient) || undefined)?.id;
    const listed = records(agents).some(({ id }) => id === told);
    const primary = (listed ? told : text(defaultId)) || undefined;
    const found = records(agents).flatMap((agent) => botOf(agent, primary));
    if (seats) {
      rooms.clear();
      // A room's label still names a Bot that was deleted.
      const there = (member: string) => found.some(({ id }) => id === member);
      for (const { members, ...room } of roomsFrom(seats))
        rooms.set(room.gid, { ...room, members: members.filter(there) });
    }
    const { bots: before, selection } = snapshot();
    const bots = [...found, ...[...rooms.values()].flatMap((room) => roomBot(room, found))].map((bot) => {
      const same = before.find(({ id }) => id === bot.id);
      if (same && equal(same, bot)) return same;
      // A room shows what its members hold.
      read.chats.delete(bot.id);
      return bot;
    });
    const same = found.some(({ id }) => before.some((bot) => bot.id === id));
    for (const { id, room } of before) {
      // Of Bots only the first listing after that tells: another one may have begun before a new Bot was made.
      const tells = same && (room ? seats !== undefined : deaf);
      if (tells && !bots.some((bot) => bot.id === id)) tellDeleted(id);
    }
    deaf = !isLinked(core);
    const open = [selection, primary].find((id) => bots.some((bot) => bot.id === id)) ?? bots[0]?.id;
    patch({ bots: sameList(before, bots), defaultId: primary, listed: true, selection: open });
    void loadAll();
  });

  return {
    refresh: (): Promise<void> => refresh(),
    tellDeleted,

    /** Hears which Bots and rooms were deleted, on whichever device. */
    onDeleted: (listener: (bot: Bot) => void) => void hearers.push(listener),

    select(id: string): void {
      const { hidden = [] } = snapshot().prefs;
      if (hidden.includes(id)) core.setPrefs({ hidden: hidden.filter((other) => other !== id) });
      patch({ selection: id });
      if (!snapshot().covered) core.markSeen(id);
      void core.load(id);
    },

    /** Takes an entry off the list, and the person to another one if need be. */
    hide(id: string): void {
      const { prefs, selection, bots } = snapshot();
      const hidden = [...new Set([...(prefs.hidden ?? []), id])];
      core.setPrefs({ hidden, pins: core.pinned().filter((pin) => pin !== id) });
      const next = bots.find((bot) => !hidden.includes(bot.id));
      if (selection === id && next) this.select(next.id);
    },
  };
}

export type Listing = ReturnType<typeof createListing>;
