import { stillOpen } from "../../../src/renderer/app/model/approvals.ts";
import { type Telling, tellingOf } from "../../../src/renderer/app/model/telling.ts";
import { returnedIn, type State } from "../../store/state.ts";
import type { Store } from "../../store/store.ts";

/** Also for a Bot that is called "constructor". */
const none: Readonly<Record<string, never>> = Object.create(null);

/** The phone keeps none of these. */
const unknown = {
  hiddenLines: none,
  failures: none,
  settled: none,
  visits: none,
  threads: none,
  threadLines: none,
  threadNews: none,
  missed: none,
};

/** What a chat has to tell in the list; nothing while the person looks at it. */
export function tellingIn(state: State, { ownerOf }: Pick<Store, "ownerOf">, chat: string): Telling {
  const { selection, covered, lines, seen, approvals, asked, unanswered } = state;
  if (selection === chat && !covered) return { unread: 0, alarming: false };
  const own = stillOpen(approvals, Date.now()).filter(({ sessionKey }) => ownerOf(sessionKey) === chat);
  const telling = tellingOf({ ...unknown, lines, seen, unanswered }, chat, own);
  const text = returnedIn(state, chat);
  return {
    ...telling,
    ...(text && { stuck: { why: "unsent", text }, alarming: true }),
    waits: telling.waits ?? asked.find((one) => one.chat === chat)?.title,
  };
}

/** The same in a few marks. */
export const signsOf = ({ waits, unread, stuck, alarming }: Telling) => ({
  waits: waits !== undefined,
  unread,
  stuck: alarming ? stuck?.why : undefined,
});
