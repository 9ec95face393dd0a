import { ask } from "../../src/renderer/app/chats/ask.ts";
import { marksIn, seenFrom } from "../../src/renderer/app/chats/shared-marks.ts";
import { isRoom, parseRoomKey, roomId } from "../../src/renderer/app/model/rooms.ts";
import { idOf, keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { ofGateway } from "../../src/renderer/app/surroundings/gateway.ts";
import { singleFlight } from "../../src/renderer/app/surroundings/single-flight.ts";
import { readJson, write } from "../../src/renderer/app/surroundings/surroundings.ts";
import { isOwner } from "../../src/shared/link.ts";
import { number, record, string, texts } from "../../src/shared/read.ts";
import type { GatewayEvent } from "../../src/shared/records.ts";
import type { Chats } from "./chats.ts";
import { type Core, isBusy, isLinked } from "./core.ts";
import type { Listing } from "./listing.ts";
import type { Marks } from "./marks.ts";

/** Nothing tells when a line was deleted. */
const lookEvery = 5000;
/** Nor that a conversation was taken back to an earlier version. */
const readEvery = 20_000;
/** A Bot that is being made changes several times. */
const burst = 800;

/** Of a Bot's or a room's session. */
const changes = new Set<unknown>(["create", "update", "delete"]);

const key = "halvex.deleted";

/** By chat id. */
export const loadDeleted = (storage: Core["storage"]): Record<string, string[]> =>
  Object.fromEntries(
    Object.entries(record(readJson(storage, key))).map(([chat, lines]) => [chat, texts(lines)]),
  );

/** What the person does on their other devices: Bots made or renamed there, lines deleted, chats emptied. */
export function createOthers(core: Core & Marks & Chats & Listing) {
  const { clock, storage, view, snapshot, patch } = core;
  let revision = -1;
  let relisting: (() => void) | undefined;

  const look = singleFlight(async () => {
    if (!isOwner(snapshot().link)) return; // what the gateway keeps about the chats is its owner's
    const { gateway } = core.work;
    void core.tellSeen();
    const { rev, same, chats } = record(await ask(core, "halvex.chat.state", { since: revision }));
    const next = number(rev);
    if (next === undefined || same === true || core.work.gateway !== gateway) return;
    revision = next;
    const told = Object.entries(record(chats)).map(([chat, entry]): [string, string[]] => [
      chat,
      marksIn(record(entry).hidden).map(({ line }) => line),
    ]);
    if (told.length === 0) return;
    for (const [chat, entry] of Object.entries(record(chats))) {
      const seen = seenFrom(record(entry).seen);
      if (seen) core.readElsewhere(chat, seen);
    }
    const deleted = { ...snapshot().deleted, ...Object.fromEntries(told) };
    write(storage, key, JSON.stringify(deleted));
    patch({ deleted });
    for (const [chat] of told) if (snapshot().loaded[chat]) core.show(chat);
  });

  const lookNow = () => void (isLinked(core) && view.visible() && look());
  const lookAlways = () => {
    lookNow();
    clock.after(lookEvery, lookAlways);
  };
  clock.after(lookEvery, lookAlways);
  const readOpen = () => {
    const { selection } = snapshot();
    if (isLinked(core) && view.visible() && selection && !isRoom(selection)) void core.load(selection);
    clock.after(readEvery, readOpen);
  };
  clock.after(readEvery, readOpen);
  view.onFocus(lookNow);
  view.onVisibility(() => {
    lookNow();
    // Nobody tells which Bot is the main one by now.
    if (isLinked(core) && view.visible()) relist();
  });
  ofGateway(() => storage.removeItem(key));

  function relist(): void {
    relisting?.();
    relisting = clock.after(burst, () => void core.refresh());
  }

  return {
    /** The link is there: from now on the gateway tells of the others. */
    follow(): void {
      revision = -1;
      void ask(core, "sessions.subscribe");
      lookNow();
    },

    hear(event: GatewayEvent["event"], payload: unknown): void {
      if (event === "agent.identity.changed") relist();
      if (event === "session.reaction") core.hearReactions(payload);
      if (event !== "sessions.changed") return;
      const { sessionKey, agentId, reason, phase, hasActiveRun } = record(payload);
      const named = string(sessionKey);
      const bot = string(agentId) || idOf(named) || "";
      const own = named === keyOf(bot);
      const seat = parseRoomKey(named);
      const room = seat && roomId(seat.gid);
      const listed = snapshot().bots.some(({ id }) => id === bot);
      const made = changes.has(reason);
      if (reason === "delete" && own) core.tellDeleted(bot);
      // Other rooms are read once somebody has answered there.
      const chat = own ? bot : room === snapshot().selection ? room : undefined;
      const emptied = reason === "reset" || reason === "new";
      const news = phase === "message" || hasActiveRun === true || emptied;
      if (!listed || (made && (own || seat))) relist();
      else if (chat && news && !isBusy(core, chat)) void core.load(chat);
    },
  };
}
