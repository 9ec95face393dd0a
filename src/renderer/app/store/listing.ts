import { wait } from "../../../shared/clock.ts";
import type { Params } from "../../../shared/methods.ts";
import { type Raw, record, records, text } from "../../../shared/read.ts";
import { ask } from "../chats/ask.ts";
import { botOf, roomBot } from "../chats/entries.ts";
import { farewellTo, unsentWords } from "../chats/farewell.ts";
import { askPrimary } from "../chats/primary.ts";
import { allRoomSeats } from "../chats/sessions.ts";
import type { Bot } from "../model/bots.ts";
import { isRoom, roomsFrom } from "../model/rooms.ts";
import { equal, sameList } from "../model/same.ts";
import { idOf, keyOf } from "../model/session-keys.ts";
import { singleFlight } from "../surroundings/single-flight.ts";
import { begunIn } from "../surroundings/typed.ts";
import type { History, Leaving, Listing, Rooms, Sending, Threads, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createNewest } from "./newest.ts";
import type { StoreState } from "./state.ts";

const burst = 800;
/** So long a gateway that could not list its Bots is left alone. */
const troubled = 5000;
/** A listing waits no longer for the cloud service, which only tells the primary Bot. */
const patience = 3000;
/** So many chats are brought up to date at a time. */
const atOnce = 2;

/** What a window knows of a chat, by its id or session key. */
const tables = [
  "lines",
  "live",
  "loaded",
  "faults",
  "failures",
  "settled",
  "profiles",
] as const satisfies (keyof StoreState)[];

const words = (value: unknown): string | undefined => text(value) || undefined;

export function createListing(
  store: Core & Typing & History & Rooms & Sending & Threads & Leaving & Listing,
): Listing {
  const { host, clock, work } = store;
  let relisting: (() => void) | undefined;
  /** As the cloud service of one gateway told it. */
  let primary: { gateway: symbol; id?: string } | undefined;
  /** Only the chats of the latest listing are still brought up to date. */
  const bringing = createNewest();

  const primaryId = () => (primary?.gateway === work.gateway ? primary?.id : undefined);

  const ready = () => store.snapshot().link.phase === "ready";

  function refreshAfter(ms: number): void {
    relisting?.();
    relisting = clock.after(ms, store.refresh);
  }

  function subscribe<M extends "sessions.subscribe" | "sessions.messages.subscribe">(
    mark: string,
    method: M,
    ...params: Params<M>
  ): void {
    if (work.subscribed.has(mark)) return;
    work.subscribed.add(mark);
    host.call(method, ...params).catch(() => work.subscribed.delete(mark));
  }

  async function bringUp(id: string): Promise<void> {
    if (isRoom(id)) work.subscribed.add(id);
    else subscribe(id, "sessions.messages.subscribe", { key: keyOf(id), agentId: id });
    await store.pull(id);
  }

  function bringUpAll(ids: readonly string[]): void {
    const newest = bringing("");
    const queue = [...ids];
    const work = async (rooms: boolean) => {
      while (newest() && ready()) {
        const [id] = queue;
        if (id === undefined || (isRoom(id) && !rooms)) return;
        queue.shift();
        await bringUp(id);
      }
    };
    // Rooms stand last. Each asks for all of its members at once, so that two would be too many.
    for (let worker = 0; worker < atOnce; worker++) work(worker === 0);
  }

  async function hearPrimary(): Promise<void> {
    const { gateway } = work;
    const told = await askPrimary(host);
    if (told) primary = { gateway, id: told.id };
  }

  async function listAll(): Promise<void> {
    const { gateway } = work;
    const { selection: open } = store.snapshot();
    const heard = [...work.deleted.keys()];
    const first = open !== undefined && ready() && !work.subscribed.has(open) ? open : undefined;
    if (first) bringUp(first);

    const asked = hearPrimary();
    const patient = Promise.race([asked, wait(clock, patience)]);
    const [answer, seats] = await Promise.all([ask(store, "agents.list"), allRoomSeats(store)]);
    const { agents, defaultId } = record(answer);
    // Without a link the next one lists them.
    if (!Array.isArray(agents)) return ready() ? refreshAfter(troubled) : undefined;
    await patient;
    if (work.gateway !== gateway) return;
    const told = primaryId();
    asked.then(() => {
      if (primaryId() !== told) store.relist();
    });

    const ids = new Set(records(agents).map(({ id }) => id));
    if (seats) {
      work.rooms.clear();
      // A room's label still names a Bot that was deleted.
      for (const { members, ...room } of roomsFrom(seats))
        work.rooms.set(room.gid, { ...room, members: members.filter((member) => ids.has(member)) });
    } else refreshAfter(troubled);
    show(records(agents), told !== undefined && ids.has(told) ? told : words(defaultId));
    // What is heard of during a listing is gone from the next one.
    if (seats) for (const id of heard) work.deleted.delete(id);

    subscribe("*", "sessions.subscribe");
    const { bots, loaded, selection } = store.snapshot();
    const behind = bots
      .map(({ id }) => id)
      .filter((id) => id !== selection && !(work.subscribed.has(id) && loaded[id]));
    bringUpAll(selection && selection !== first ? [selection, ...behind] : behind);
    store.soonThreads();
  }

  function show(agents: readonly Raw[], defaultId?: string): void {
    const { bots: before, selection, lines, listed } = store.snapshot();
    const old = new Map(before.map((bot) => [bot.id, bot]));
    const bots = agents.flatMap((agent) => botOf(agent, defaultId));
    const rooms = [...work.rooms.values()].flatMap((room) => roomBot(room, bots));
    const next = [...bots, ...rooms].map((bot) => {
      const same = old.get(bot.id);
      return same && equal(same, bot) ? same : bot;
    });
    const ids = new Set(next.map(({ id }) => id));
    // While there was no link nobody told what was deleted. The first listing after that does, and no other.
    if (listed && !work.subscribed.has("*") && bots.some(({ id }) => old.has(id)))
      for (const { id } of before) if (!ids.has(id)) hearDeleted(id);
    const farewells = before.flatMap((bot) => (ids.has(bot.id) ? [] : farewell(bot, bot.id === selection)));
    // A room shows what its members' sessions hold.
    for (const { id, room, members } of next)
      if (room && !equal(old.get(id)?.members, members)) work.subscribed.delete(id);
    store.patch({
      bots: sameList(before, next),
      defaultId,
      listed: true,
      selection: [selection, defaultId].find((id) => id !== undefined && ids.has(id)) ?? next[0]?.id,
    });
    clear([...old.keys(), ...Object.keys(lines)].filter((id) => !ids.has(id)));
    // A chat's own window has no other one.
    const shown = store.quiet ? selection : store.snapshot().selection;
    if (farewells.length > 0 && shown !== undefined) store.fault(shown, farewells.join("\n"));
  }

  /** What the person has written there and not sent. */
  function writtenTo(id: string): string[] {
    const waiting = work.outbox
      .chats()
      .filter((chat) => chat === id || idOf(chat) === id)
      .flatMap((chat) => work.outbox.of(chat))
      .flatMap(({ accepted, line }) => (accepted ? [] : unsentWords(line.text, line.files)));
    const { drafts, attached, thread, threadAt } = store.snapshot();
    const files = attached[id]?.files.map(({ name }) => name) ?? [];
    const answer = thread !== undefined && threadAt === id ? begunIn(store.storage, thread) : "";
    return [...waiting, ...unsentWords(drafts[id] ?? "", files), ...unsentWords(answer, [])];
  }

  function hearDeleted(id: string): void {
    const written = writtenTo(id);
    // The next member of a room goes once the main window may have taken the words away.
    if (written.length > 0 || !work.deleted.has(id)) work.deleted.set(id, written);
  }

  /** What the person had written in a chat that was deleted on another device. */
  function farewell({ id, name }: Bot, open: boolean): string[] {
    const heard = work.deleted.get(id);
    if ((store.quiet && !(open && store.shows)) || !heard || work.removed.has(id)) return [];
    const now = writtenTo(id);
    // Another window may have told of them, and taken them away.
    const words = [...heard.filter((before) => !now.some((text) => text.includes(before))), ...now];
    if (words.length === 0 && !open) return [];
    return [farewellTo(name, words)];
  }

  /** Another Bot may come to bear the id of one that was deleted. */
  function clear(chats: readonly string[]): void {
    if (chats.length === 0) return;
    for (const id of chats) {
      // A listing that came too early costs nobody a draft.
      if (work.deleted.has(id) && !store.quiet) store.eraseWritten(id);
      store.forget(id);
      store.dropAccepted(id);
      work.subscribed.delete(id);
    }
    const gone = new Set(chats.flatMap((id) => [id, keyOf(id)]));
    store.patch((state) =>
      Object.fromEntries(
        tables.map((name) => {
          const kept = Object.entries(state[name]).filter(
            ([key]) => !gone.has(key) && !gone.has(idOf(key) ?? ""),
          );
          return [name, Object.fromEntries(kept)];
        }),
      ),
    );
  }

  const listing = singleFlight(listAll);
  // Another primary Bot comes with other pins.
  store.on("arranged", () => refreshAfter(burst));

  return {
    refresh: () => listing(),

    relist: () => refreshAfter(burst),

    hearDeleted,
  };
}
