import { useRef } from "react";
import { stillOpen } from "../../app/model/approvals.ts";
import { type Bot, rosterOf } from "../../app/model/bots.ts";
import { liveLabel } from "../../app/model/label.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { undeleted } from "../../app/model/status.ts";
import { type Stuck, type Telling, threadWords, toldTables } from "../../app/model/telling.ts";
import type { StoreState } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { useChat } from "../../app/store/use-chat.ts";
import { preview } from "../entry/entry-texts.ts";
import { tellingIn } from "../entry/telling.ts";
import { useToday } from "../kit/today.ts";

/** The marks of an entry. They change far less often than its chat, and only then is the entry drawn again. */
export interface Signs {
  current: boolean;
  primary: boolean;
  waits: boolean;
  unread: number;
  /** Something has got stuck since the person was there. */
  stuck?: Stuck;
}

interface Words {
  /** Stands out before the text. */
  lead?: string;
  text: string;
  /** When the chat last heard something. */
  at?: number;
}

const mostOfDraft = 200;

const stuckWords: Record<Stuck, string> = {
  unsent: "没发出去：",
  missed: "没等到你批准：",
  failed: "没做完：",
};

function signsOf({ selection, defaultId }: StoreState, id: string, telling: Telling): Signs {
  return {
    current: selection === id,
    primary: defaultId === id,
    waits: telling.waits !== undefined,
    unread: telling.unread,
    stuck: telling.alarming ? telling.stuck?.why : undefined,
  };
}

/** The line under an entry's name. */
function wordsOf(state: StoreState, id: string, { waits, stuck, thread }: Telling): Words {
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
  // Who has begun the next message would not learn that the last one is stuck.
  if (stuck?.why === "unsent") return { lead: stuckWords.unsent, text: stuck.text };
  const draft = selection === id ? "" : (drafts[id] ?? "");
  if (/\S/.test(draft)) return { lead: "草稿：", text: draft.slice(0, mostOfDraft) };
  if (waits !== undefined) return { lead: "等你处理：", text: waits };
  if (stuck) return { lead: stuckWords[stuck.why], text: stuck.text };
  if (thread !== undefined) return { lead: threadWords(thread), text: thread.title };
  return { text: preview(undeleted(lines[id], hiddenLines[id]), names) };
}

export const useSigns = (id: string): Signs =>
  useChat(id, (state, store) => signsOf(state, id, tellingIn(state, store, id)));

type Folded = Pick<Signs, "waits" | "unread" | "stuck">;

/** What these entries would show if their group were not folded. Looked up only when a mark can have changed. */
export function useFolded(members: readonly Bot[]): Folded {
  const last = useRef<{ of: readonly unknown[]; signs: Folded }>(undefined);
  const [signs] = useStore((state, store) => {
    const of = [members, state.approvals, state.selection, ...toldTables.map((name) => state[name])];
    if (!last.current || of.some((one, at) => one !== last.current?.of[at])) {
      const all = members.map(({ id }) => signsOf(state, id, tellingIn(state, store, id)));
      last.current = {
        of,
        signs: {
          waits: all.some(({ waits }) => waits),
          unread: all.reduce((sum, one) => sum + one.unread, 0),
          stuck: all.find(({ stuck }) => stuck)?.stuck,
        },
      };
    }
    return last.current.signs;
  });
  return signs;
}

export function useRow(id: string): Signs & Words {
  useToday();
  return useChat(id, (state, store) => {
    const telling = tellingIn(state, store, id);
    return {
      ...signsOf(state, id, telling),
      ...wordsOf(state, id, telling),
      at: state.lines[id]?.findLast(({ at }) => at !== undefined)?.at,
    };
  });
}
