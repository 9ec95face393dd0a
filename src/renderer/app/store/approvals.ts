import type { Approval, Decision, TrailEntry } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { runTitle } from "../../../shared/trail.ts";
import { wentUnheard } from "../../../shared/unheard.ts";
import { ownerOf } from "../chats/entries.ts";
import { dropTrails, trailAdded } from "../chats/trails.ts";
import { lateForm, stillOpen, turnable } from "../model/approvals.ts";
import { parseRoomKey, roomId } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { covers } from "../model/turn-scope.ts";
import type { Approvals } from "./concerns.ts";
import type { Core } from "./core.ts";
import { tellAway } from "./told.ts";

/** The gateway asks; any other card comes from this Mac. */
const ofGateway = ({ exec, plugin }: Approval): boolean => exec === true || plugin !== undefined;

/** What an answer meets when nobody waits for it any more. */
const gone = /过期|expired|unknown|not found|already/i;

const unheard = "你的回答没有用上：这个请求已经过期了";
/** Another window or device may have said the opposite. */
const outrun = "你的回答没有用上：这个请求已经在别处答过，或者不用答了";
const unsaved = "没存成：";
const unsent = "你的回答没有送到：";
const unknown = "没有等到回答，还不知道你的回答有没有用上";

/** What a card would have let happen, a command by its words. */
const deedOf = ({ exec, command, code, detail, title }: Approval): string =>
  exec || command === "shell.run" ? runTitle(code || detail || title) : title;

const outcomes: Partial<Record<Decision["decision"], TrailEntry["outcome"]>> = {
  deny: "denied",
  never: "never",
  turn: "turn",
};

export function createApprovals(store: Core & Approvals): Approvals {
  const { host, clock, storage } = store;
  /** What the person allowed for a turn, with the start of that turn. */
  const grants = new Map<Approval, number>();

  /** A member of a room works in the room's turn. */
  function turnKey({ sessionKey = "" }: Approval): string {
    const room = parseRoomKey(sessionKey);
    return room ? keyOf(roomId(room.gid)) : sessionKey;
  }

  const turnStart = (card: Approval): number | undefined => store.snapshot().live[turnKey(card)]?.startedAt;

  store.on("over", ({ key }) => {
    for (const card of grants.keys()) if (turnKey(card) === key) grants.delete(card);
  });

  /** The turn for which it was allowed still runs. */
  const holds = (seen: Approval): boolean => grants.get(seen) === turnStart(seen);

  function tell({ sessionKey }: Approval, text: string): void {
    const owner = store.ownerOf(sessionKey);
    if (owner !== undefined) store.patch(({ faults }) => ({ faults: { ...faults, [owner]: text } }));
  }

  /** What an earlier answer came to says nothing of this card. */
  function untell(card: Approval): void {
    const told = store.snapshot().faults[store.ownerOf(card.sessionKey) ?? ""] ?? "";
    if ([unheard, outrun, unknown].includes(told) || told.startsWith(unsaved) || told.startsWith(unsent))
      tell(card, "");
  }

  const drop = (card: Approval) =>
    store.patch(({ approvals }) => ({ approvals: approvals.filter(({ id }) => id !== card.id) }));

  /** Cards with an answer that may count, though nobody heard so. */
  const answered = new Set<string>();

  function show(card: Approval): void {
    store.patch(({ approvals }) => ({ approvals: [...approvals.filter(({ id }) => id !== card.id), card] }));
    // The list of chats and the Dock hear when it no longer waits.
    clock.after(card.expiresAt - clock.now(), () => {
      if (!store.snapshot().approvals.includes(card)) return;
      if (!answered.has(card.id)) store.miss(card);
      store.patch(({ approvals }) => ({ approvals: [...approvals] }));
    });
  }

  /** Takes the card away and hands on the answer; what could not be handed on is asked again. */
  async function answer(card: Approval, decision: Decision): Promise<boolean> {
    const told =
      ofGateway(card) && decision.decision === "turn" ? { ...decision, decision: "once" as const } : decision;
    drop(card);
    untell(card);
    try {
      await host.decide(card.id, told);
    } catch (error) {
      const lost = wentUnheard(error);
      if (lost) {
        answered.add(card.id);
        tell(card, unknown);
      }
      const expired = clock.now() >= card.expiresAt || gone.test(String(error));
      if (!expired) {
        show(card);
        if (!lost) tell(card, (decision.values ? unsaved : unsent) + messageOf(error));
      } else if (decision.values) show(lateForm(card, clock.now()));
      return false;
    }
    if (ofGateway(card)) store.trail(card, outcomes[decision.decision] ?? "allowed");
    return true;
  }

  return {
    raise(card) {
      if (store.granted(card)) store.pass(card);
      else {
        untell(card);
        show(card);
      }
    },

    async decide(card, decision) {
      const start = decision.decision === "turn" ? turnStart(card) : undefined;
      const handed = answer(card, decision);
      if (start !== undefined) {
        for (const [old] of grants) if (!holds(old)) grants.delete(old);
        grants.set(card, start);
        for (const other of store.snapshot().approvals) if (store.granted(other)) store.pass(other);
      }
      if (await handed) return;
      if (start !== undefined) grants.delete(card);
      const { approvals, faults } = store.snapshot();
      const again = approvals.some(({ id }) => id === card.id);
      const open = faults[store.ownerOf(card.sessionKey) ?? ""] === unknown;
      if (again || open) return;
      if (clock.now() < card.expiresAt) tell(card, outrun);
      // A no is what became of it anyway.
      else if (decision.decision !== "deny") tell(card, unheard);
    },

    async pass(card) {
      await answer(card, { decision: "turn" });
    },

    async decideAll(cards) {
      const waiting = new Set(stillOpen(store.snapshot().approvals, clock.now()).map(({ id }) => id));
      const open = cards.filter((card) => turnable(card) && waiting.has(card.id));
      await Promise.all(open.map((card) => store.decide(card, { decision: "once" })));
    },

    inTurn: (card) => turnStart(card) !== undefined,

    granted(card) {
      return turnable(card) && [...grants.keys()].some((seen) => holds(seen) && covers(seen, card));
    },

    miss(card) {
      const { sessionKey, expiresAt } = card;
      if (clock.now() < expiresAt) return;
      // The same for all windows: it is one entry.
      store.trail(card, "missed", expiresAt);
      const owner = store.ownerOf(sessionKey);
      if (owner !== undefined) tellAway(store, "missed", owner, deedOf(card));
    },

    trail(card, outcome, at = clock.now()) {
      const { id, sessionKey, command, category } = card;
      store.addTrail({
        id: `${id}-${outcome}`,
        ...(sessionKey !== undefined && { sessionKey }),
        command,
        category,
        outcome,
        title: deedOf(card),
        at,
      });
    },

    addTrail: (entry) => store.patch(({ trails }) => ({ trails: trailAdded(storage, trails, entry) })),
    forgetTrails() {
      dropTrails(storage);
      store.patch({ trails: [] });
    },

    ownerOf: (sessionKey) => ownerOf(store.snapshot(), sessionKey),
  };
}
