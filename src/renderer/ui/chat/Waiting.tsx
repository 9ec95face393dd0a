import { useCallback, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { isOwner } from "../../../shared/link.ts";
import type { Approval } from "../../../shared/records.ts";
import { stillOpen, turnable } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import type { FaultAction, FaultKind } from "../../app/model/faults.ts";
import { gidOf, parseRoomKey, roomId, roomKey } from "../../app/model/rooms.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { lead, route } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { ApprovalCard } from "../cards/lines.tsx";
import { useRowSettled } from "../cards/settled.ts";
import { unfold } from "../cards/unread.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { intoView } from "../kit/into-view.ts";
import { tellDone } from "./actions.ts";
import { askedBefore } from "./again.ts";
import { FailureNote } from "./FailureNote.tsx";
import { useCards, useCardsPlace } from "./stand.ts";
import { useClock } from "./steady.ts";
import { useView } from "./view.ts";
import styles from "./Waiting.module.css";

/** The cards that wait for the person in this chat. */
export function useApprovals(chat: string): readonly Approval[] {
  const [approvals] = useStore((state, store) =>
    state.approvals.filter(({ sessionKey }) => store.ownerOf(sessionKey) === chat),
  );
  return approvals;
}

/** Approvals that a list has shown already. */
const shown = new Set<string>();

/** More than so many nobody looks through: the others follow as these are answered. */
const mostCards = 20;

/** The cards that are drawn: those that still count first, the oldest before the others. */
function useDrawn(approvals: readonly Approval[]) {
  const { chat } = useView();
  const [open] = useStore((state, { ownerOf }) =>
    stillOpen(state.approvals, Date.now()).filter(({ sessionKey }) => ownerOf(sessionKey) === chat),
  );
  useClock(approvals.map(({ expiresAt }) => expiresAt));
  const counts = new Set(open);
  const over = approvals.filter((card) => !counts.has(card));
  const first = new Set([...open.slice(0, mostCards), ...over.slice(-mostCards)]);
  return { open, drawn: approvals.filter((card) => first.has(card)) };
}

function inSight(cards: HTMLElement): boolean {
  const list = cards.closest("[role=log]")?.getBoundingClientRect();
  const { top, bottom } = cards.getBoundingClientRect();
  return list !== undefined && top < list.bottom && bottom > list.top;
}

/** What the chat needs from the person, below all that was said. */
export function Waiting({ approvals }: { approvals: readonly Approval[] }) {
  const view = useView();
  const { chat, store } = view;
  const [fault] = useStore(({ faults }) => faults[chat]);
  const [name] = useStore(({ bots }) => rosterOf(bots).get(chat)?.name ?? "Bot");
  const [inTurn] = useStore(({ approvals }, store) => approvals.filter(store.inTurn).map(({ id }) => id));
  const place = useCardsPlace();
  const cards = useCards();
  const { open, drawn } = useDrawn(approvals);
  const waits = useRef(open);
  waits.current = open;
  useEffect(() => {
    if (approvals.every(({ id }) => shown.has(id))) return;
    // Whoever is about to answer one card is not led away from it to the next.
    const answering = waits.current.some(({ id }) => shown.has(id)) && inSight(cards);
    for (const { id } of approvals) shown.add(id);
    if (!answering) view.list?.follow();
  }, [approvals, cards, view]);
  /** Whoever has just pressed on a card looks there for what became of it. */
  const besideCards = useCallback(
    (told: HTMLElement | null) => {
      if (inSight(cards)) intoView(told);
    },
    [cards],
  );
  return (
    <>
      <div ref={place} />
      {createPortal(
        <>
          <Batch open={open} />
          {drawn.map((approval) => (
            <div key={approval.id} className={styles.card} data-over={!open.includes(approval) || undefined}>
              <ApprovalCard
                approval={approval}
                bot={{ name, busy: inTurn.includes(approval.id) }}
                onDecide={(decision) => store.decide(approval, decision)}
              />
            </div>
          ))}
          {open.length > mostCards && (
            <p className={styles.fault}>还有 {open.length - mostCards} 项，答完上面的就会出来。</p>
          )}
        </>,
        cards,
      )}
      {view.room && <Members />}
      <Failure />
      {fault && (
        <p key={fault} ref={besideCards} className={styles.fault} role="status">
          {fault}
        </p>
      )}
    </>
  );
}

/** The cards above what lies over the list: nobody would look for them underneath. */
export function WaitingAbove() {
  const { chat, room, solo } = useView();
  const cards = useApprovals(chat).length > 0;
  // Beside a room's own window there is no list of chats to tell of its members.
  if (room && solo)
    return (
      <div className={styles.above} data-waiting>
        <p className={styles.members}>
          <Members />
        </p>
      </div>
    );
  return cards ? <Above /> : null;
}

const Above = () => (
  <div className={styles.above} data-waiting>
    <div ref={useCardsPlace()} />
  </div>
);

/** Allows all that are seen here at once. */
function Batch({ open }: { open: readonly Approval[] }) {
  const { store } = useView();
  const settled = useRowSettled();
  const quick = open.slice(0, mostCards).filter(turnable);
  if (quick.length < 2) return null;
  return (
    <div className={styles.batch}>
      {open.length} 项操作等你批准
      <Button
        tone="main"
        size={28}
        early={!settled}
        onClick={() => unfold(quick) || store.decideAll([...quick])}
      >
        全部允许一次（{quick.length} 项）
      </Button>
    </div>
  );
}

/** The members whose cards wait in their own chats, and those that have waited in vain until the person looks there. */
function Members() {
  const view = useView();
  const [waiting] = useStore(({ approvals }) =>
    stillOpen(approvals, Date.now()).flatMap(({ sessionKey = "" }) => {
      const seat = parseRoomKey(sessionKey);
      return seat && roomId(seat.gid) === view.chat ? seat.member : [];
    }),
  );
  const [late] = useStore(({ missed, trails }, { ownerOf }) =>
    Object.keys(missed).filter((id) => {
      const last = trails.findLast(
        ({ outcome, sessionKey }) => outcome === "missed" && ownerOf(sessionKey) === id,
      );
      return last?.sessionKey === roomKey(id, gidOf(view.chat));
    }),
  );
  const [bots] = useStore(({ bots }) => bots);
  return [...new Set([...waiting, ...late])].map((id) => {
    const bot = rosterOf(bots).get(id);
    const waits = waiting.includes(id);
    return (
      bot && (
        <button key={id} type="button" className={styles.member} onClick={() => view.openChat(id)}>
          <Avatar look={bot.look} size={28} mood={waits ? "waiting" : undefined} />
          {bot.name} {waits ? "正在等你批准" : "没等到你批准"}
          <Icon name="chevron" size={12} />
        </button>
      )
    );
  });
}

/** Why the last run ended without a reply, and what can be done about it. */
function Failure() {
  const view = useView();
  const { chat, room, solo } = view;
  const [{ failure, asked, own }, store] = useStore(
    ({ failures, live, lines, hiddenLines, link, rewriting }) => {
      // What is written anew leaves the failure behind.
      const over = room || live[keyOf(chat)] !== undefined || rewriting[chat] !== undefined;
      const failure = over ? undefined : failures[chat];
      return {
        failure,
        own: isOwner(link),
        asked: failure && askedBefore(lines[chat], hiddenLines[chat]),
      };
    },
  );
  if (!failure) return null;

  async function act(action: FaultAction, kind: FaultKind): Promise<void> {
    switch (action) {
      case "retry":
      case "rewrite":
        if (asked === undefined) throw new Error("找不到刚才那条消息");
        return action === "retry" ? store.regenerate(chat, asked) : store.rewrite(chat, asked);
      case "fresh":
        view.set({ over: { kind: "fresh", carry: kind !== "too_long" && kind !== "broken" } });
        return;
      case "model":
        if (solo) {
          await store.host.call("sessions.patch", { key: keyOf(chat), model: null });
          return tellDone(view, "已经换回默认模型，可以重试了");
        }
        await store.host.call("sessions.patch", { key: keyOf(chat), model: null }).catch(() => {});
        route("halvexbot://settings?id=general");
        return;
      case "usage":
        lead("halvexbot://settings?id=usage");
    }
  }
  const impossible = (action: FaultAction) =>
    asked === undefined && (action === "retry" || action === "rewrite");
  // A member may change nothing about the Bot.
  const offers = (action: FaultAction) => own || (action !== "model" && action !== "fresh");
  return <FailureNote failure={failure} offers={offers} impossible={impossible} onAct={act} />;
}
