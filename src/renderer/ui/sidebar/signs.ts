import { useRef } from "react";
import { stillOpen } from "../../app/model/approvals.ts";
import { type Bot, rosterOf } from "../../app/model/bots.ts";
import { liveLabel } from "../../app/model/label.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { awaiting, undeleted, unread } from "../../app/model/status.ts";
import type { Store } from "../../app/store/ops.ts";
import type { StoreState } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { useChat } from "../../app/store/use-chat.ts";
import { preview, unsentIn } from "../entry/entry-texts.ts";
import { useToday } from "../kit/today.ts";

/** The marks of an entry. They change far less often than its chat, and only then is the entry drawn again. */
export interface Signs {
  current: boolean;
  primary: boolean;
  waits: boolean;
  unread: number;
}

export interface Words {
  /** Stands out before the text. */
  lead?: string;
  text: string;
  /** When the chat last heard something. */
  at?: number;
}

const mostOfDraft = 200;

function signsOf(state: StoreState, id: string, waiting: string | undefined): Signs {
  const current = state.selection === id;
  return {
    current,
    primary: state.defaultId === id,
    waits: waiting !== undefined,
    unread: current ? 0 : unread(state.lines[id], state.seen[id]),
  };
}

/** What an entry waits for, unless its chat is the one on screen. */
function waitingOf({ selection, approvals, lines }: StoreState, store: Store, id: string) {
  if (selection === id) return undefined;
  const own = stillOpen(approvals, Date.now()).filter(({ sessionKey }) => store.ownerOf(sessionKey) === id);
  return awaiting(lines[id], own);
}

/** The line under an entry's name. */
function wordsOf(state: StoreState, id: string, waiting: string | undefined): Words {
  const { live, bots, approvals, selection, drafts, lines, hiddenLines } = state;
  const names = rosterOf(bots);
  const turn = live[keyOf(id)];
  if (turn) {
    const workers = turn.workers?.map((worker) => names.get(worker)?.name ?? worker);
    const approving = stillOpen(approvals, Date.now()).some(({ sessionKey }) =>
      sessionKey?.startsWith(`agent:${id}:`),
    );
    return { text: liveLabel(turn, { now: Date.now(), workers, approving }) };
  }
  const draft = selection === id ? "" : (drafts[id] ?? "");
  if (/\S/.test(draft)) return { lead: "草稿：", text: draft.slice(0, mostOfDraft) };
  if (waiting !== undefined) return { lead: "等你处理：", text: waiting };
  const unsent = selection === id ? "" : unsentIn(lines[id]);
  if (unsent) return { lead: "没发出去：", text: unsent };
  return { text: preview(undeleted(lines[id], hiddenLines[id]), names) };
}

export const useSigns = (id: string): Signs =>
  useChat(id, (state, store) => signsOf(state, id, waitingOf(state, store, id)));

/** What these entries would show if their group were not folded. Looked up only when a mark can have changed. */
export function useFolded(members: readonly Bot[]): Pick<Signs, "waits" | "unread"> {
  const last = useRef<{ of: readonly unknown[]; signs: Pick<Signs, "waits" | "unread"> }>(undefined);
  const [signs] = useStore((state, store) => {
    const { lines, seen, approvals, selection } = state;
    const of = [members, lines, seen, approvals, selection];
    if (!last.current || of.some((one, at) => one !== last.current?.of[at])) {
      const all = members.map(({ id }) => signsOf(state, id, waitingOf(state, store, id)));
      const unread = all.reduce((sum, one) => sum + one.unread, 0);
      last.current = { of, signs: { waits: all.some(({ waits }) => waits), unread } };
    }
    return last.current.signs;
  });
  return signs;
}

export function useRow(id: string): Signs & Words {
  useToday();
  return useChat(id, (state, store) => {
    const waiting = waitingOf(state, store, id);
    return {
      ...signsOf(state, id, waiting),
      ...wordsOf(state, id, waiting),
      at: state.lines[id]?.findLast(({ at }) => at !== undefined)?.at,
    };
  });
}
