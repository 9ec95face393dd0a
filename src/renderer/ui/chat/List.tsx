/*
 * Shows the scrolling conversation of a chat and remembers where the reader left it. Settled and
 * running rows are joined, cut into chapters and drawn by VirtualRows, while useReading follows
 * the scroller and supplies since and toEnd for the way back to the end. On entry placeIn looks up
 * the place kept earlier; onLeave keeps a new one or deletes it. The start and the chapter maker
 * are taken once per mount, so List needs a fresh mount for each visit, which its key in Chat
 * provides.
 */
import { useEffect, useMemo, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { keyOfLine } from "../../app/model/lines.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { unread } from "../../app/model/status.ts";
import type { StoreState } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { gatewayTable } from "../../app/surroundings/gateway.ts";
import { LiveRegion } from "../message/LiveRegion.tsx";
import { createChapters } from "../message/list/pieces.ts";
import type { Anchor } from "../message/list/scroll-place.ts";
import { VirtualRows } from "../message/list/VirtualRows.tsx";
import { useReading } from "./chat-reading.ts";
import { useChatRows } from "./chat-rows.ts";
import { Chosen } from "./choosing/Chosen.tsx";
import { DayLabel } from "./finding/DayLabel.tsx";
import { OnTheWay } from "./finding/OnTheWay.tsx";
import { Gestures } from "./gestures/Gestures.tsx";
import { reveal } from "./jumps.ts";
import { Line } from "./Line.tsx";
import styles from "./List.module.css";
import { Loading } from "./Loading.tsx";
import { Working } from "./Running.tsx";
import type { Row } from "./rows.ts";
import { SidePage, useSidePage } from "./SidePage.tsx";
import { InCompany } from "./Spoken.tsx";
import { ToEnd, type ToEndProps } from "./ToEnd.tsx";
import { useView } from "./view.ts";
import { useApprovals, Waiting, WaitingAbove } from "./Waiting.tsx";

/** Where the reader was in each chat that they left, unless at its end. */
const places = gatewayTable<Anchor>();

function placeIn(chat: string, { entry, lines }: StoreState): Anchor | undefined {
  // Lines unread at the time of entry outweigh the kept place, so the reader is not put back to an
  // old spot while there is news.
  const news = entry?.id === chat && unread(lines[chat], entry.seen) > 0;
  const place = news ? undefined : places.get(chat);
  // Its page may have been let go since.
  return lines[chat]?.some((line) => keyOfLine(line) === place?.key) ? place : undefined;
}

/** The conversation, from the first loaded line to the reply in progress; one for each visit to a chat. */
export function List({ bot }: { bot: Bot }) {
  const { chat, store } = useView();
  const { rows, running, loaded, busy, bots, company } = useChatRows();
  const approvals = useApprovals(chat);
  const beside = useSidePage();
  const [start] = useState(() => placeIn(chat, store.snapshot()));
  // One maker serves the whole visit, so that it can carry what it knows from one call to the
  // next; a new one per render could not.
  const [makeChapters] = useState(() => createChapters<Row>(window.innerHeight, start?.key));
  const all = useMemo(() => [...rows, ...running], [rows, running]);
  const chapters = makeChapters(all);
  const onLeave = (at?: Anchor) => {
    // Searches the settled rows alone: an anchor on a running row counts as no place, just like
    // leaving at the end.
    const row = at && rows.find(({ key }) => key === at.key);
    // The row's key is exchanged for that of its line, because placeIn compares with keyOfLine.
    if (row) places.set(chat, { ...at, key: keyOfLine(row.line) });
    else {
      places.delete(chat);
      store.rest(chat);
    }
  };
  const { scroller, book, sight, since, toEnd } = useReading(rows, chapters, { start, onLeave });
  useReveal();

  // The log role would by itself make screen readers announce each change in the scroller, so
  // aria-live turns that off; LiveRegion receives the rows separately.
  return (
    <InCompany value={company}>
      <div className={styles.frame} data-beside={beside && true}>
        <div className={styles.scroller} ref={scroller} role="log" aria-label="对话" aria-live="off">
          <div className={styles.content}>
            <div className={styles.book} ref={book}>
              <VirtualRows chapters={chapters} sight={sight} Line={Line} />
            </div>
            {!loaded && rows.length === 0 && <Loading />}
            <Working session={keyOf(bot.id)} look={bot.look} bots={bots} waiting={approvals.length > 0} />
            <Waiting approvals={approvals} />
          </div>
        </div>
        {since !== undefined && <Back rows={rows} since={since} onClick={toEnd} />}
        <Chosen scroller={scroller} />
        <Gestures scroller={scroller} />
        <DayLabel scroller={scroller} book={book} />
        <OnTheWay />
        {beside && <SidePage {...beside} bot={bot} busy={busy} />}
        {beside && <WaitingAbove />}
        <LiveRegion rows={rows} />
      </div>
    </InCompany>
  );
}

/** Leads back to the end, and tells up here what has gone wrong since the reader left that. */
function Back(props: ToEndProps) {
  const { chat } = useView();
  const [fault = ""] = useStore(({ faults }) => faults[chat]);
  // A fault already there when the reader leaves the end counts as known and is not told.
  const [known, setKnown] = useState(fault);
  // Forgets the known fault once it is gone, so that the same words are told if they come again.
  // Setting state while rendering is fine here, as the condition fails on the next pass.
  if (!fault && known) setKnown("");
  return <ToEnd {...props} told={fault === known ? undefined : fault} />;
}

/** Goes to the line that another screen wants to be seen here. */
function useReveal(): void {
  const view = useView();
  // Within the selector reveal is the request in the store; in the effect below it is the function
  // from jumps.ts. A request for another chat or for a thread yields undefined and moves nothing.
  const [wanted] = useStore(({ reveal }) =>
    reveal?.chat === view.chat && reveal.thread === undefined ? reveal : undefined,
  );
  useEffect(() => {
    if (wanted) reveal(view, wanted);
  }, [wanted, view]);
}
