import {
  memo,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { keyOf } from "../../app/store/keys.ts";
import type { Bot, StoreState } from "../../app/store/state.ts";
import { unread } from "../../app/store/status.ts";
import { useStore } from "../../app/store/store.ts";
import { rosterOf } from "../entry/roster.ts";
import { Kept } from "./Kept.tsx";
import { Line } from "./Line.tsx";
import styles from "./List.module.css";
import { Needs, useApprovals } from "./Needs.tsx";
import { type Chapter, createChapters, heightOf, type Section } from "./pieces.ts";
import { type Anchor, keepPlace, type Place } from "./place.ts";
import { Running } from "./Running.tsx";
import { createRows, type Row } from "./rows.ts";
import { SidePage } from "./SidePage.tsx";
import { InCompany, nobody } from "./Spoken.tsx";
import { Today } from "./Stamp.tsx";
import { keepSight, type Sight } from "./sight.ts";
import { useClock } from "./steady.ts";
import { ToEnd } from "./ToEnd.tsx";
import { useView, type View } from "./view.ts";

/** Where the reader was in each chat that they left, unless at its end. */
const places = new Map<string, Anchor>();

function placeLeft(chat: string, { entry, lines }: StoreState): Anchor | undefined {
  const news = entry?.id === chat && unread(lines[chat], entry.seen) > 0;
  return news ? undefined : places.get(chat);
}

export interface ListProps {
  bot: Bot;
  /** The reader has gone to another chat: the list comes apart when there is time. */
  left: boolean;
  /** Nothing is left of it. */
  onGone(view: View): void;
}

/** The conversation, from the first loaded line to the reply in progress; one for each visit to a chat. */
export function List({ bot, left, onGone }: ListProps) {
  const view = useView();
  const { chat, room } = view;
  const [now, store] = useStore(({ lines, hiddenLines, entry, live, ...state }) => ({
    lines: lines[chat],
    hidden: hiddenLines[chat],
    seen: entry?.id === chat ? entry.seen : undefined,
    trails: state.trails,
    threads: state.threads,
    bots: state.bots,
    member: state.link.access === "limited",
    busy: live[keyOf(chat)] !== undefined,
    looking: (live[keyOf(chat)]?.steps.length ?? 0) > 0,
  }));
  const { lines = [], hidden, seen, busy, looking } = now;
  const approvals = useApprovals(chat);
  const trails = useMemo(
    () => (room ? [] : now.trails.filter(({ sessionKey }) => sessionKey?.startsWith(`agent:${chat}:`))),
    [now.trails, chat, room],
  );
  const threaded = useMemo(
    () => new Set(Object.values(now.threads).flatMap(({ bot, from }) => (bot === chat && from ? from : []))),
    [now.threads, chat],
  );
  const bots = rosterOf(now.bots);
  const company = useMemo(() => (room ? { bots, member: now.member } : nobody), [room, bots, now.member]);

  const [start] = useState(() => placeLeft(chat, store.snapshot()));
  const [makeRows] = useState(createRows);
  const [makeChapters] = useState(() => createChapters(window.innerHeight, start?.key));
  const latest = useRef<{ rows: readonly Row[]; chapters: readonly Chapter[] }>({ rows: [], chapters: [] });
  if (!left) {
    const rows = makeRows(lines, { hidden, seen, trails, threaded, busy, looking });
    latest.current = { rows, chapters: makeChapters(rows) };
  }
  const { rows, chapters } = latest.current;

  /** The last row when the reader left the end. */
  const [since, setSince] = useState<string>();
  const scroller = useRef<HTMLDivElement>(null);
  const place = useRef<Place>(undefined);
  const book = useRef<HTMLDivElement>(null);
  const sight = useRef<Sight>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the list belongs to one visit
  useLayoutEffect(() => {
    if (left) return;
    const element = scroller.current!;
    let fetching = false;
    const earlier = async () => {
      if (fetching || !store.hasEarlier(chat)) return;
      fetching = true;
      await store.loadEarlier(chat);
      fetching = false;
    };
    const seen = keepSight(element, book.current!);
    const kept = keepPlace(element, book.current!, {
      onLook: seen.look,
      onTop: earlier,
      onFollow: (following) => setSince(following ? undefined : (latest.current.rows.at(-1)?.key ?? "")),
    });
    place.current = kept;
    sight.current = seen;
    if (start) {
      kept.stay();
      kept.restore(start);
    }
    view.list = {
      follow: kept.follow,
      elementOf(line) {
        const waits = latest.current.chapters
          .flatMap(({ items }) => items)
          .find(({ items }) => items.some((row) => row.line.id === line));
        const section = element.querySelector<HTMLElement>(`[data-part="${waits?.key}"]`);
        if (section) seen.bring(section);
        return element.querySelector<HTMLElement>(`[data-line="${CSS.escape(line)}"]`) ?? undefined;
      },
    };
    return () => {
      view.list = undefined;
      place.current = undefined;
      seen.end();
      kept.end();
    };
  }, [left]);

  const [gone, setGone] = useState(0);
  useEffect(() => {
    if (!left) return;
    if (gone >= chapters.length) return onGone(view);
    const idle = requestIdleCallback(() => setGone(gone + 1), { timeout: 1000 });
    return () => cancelIdleCallback(idle);
  }, [left, gone, chapters.length, onGone, view]);

  const onLeave = useCallback(
    (anchor?: Anchor) => {
      if (anchor) places.set(chat, anchor);
      else places.delete(chat);
    },
    [chat],
  );

  const midnight = new Date().setHours(24, 0, 0, 0);
  useClock([midnight]);

  return (
    <InCompany value={company}>
      <Today value={midnight}>
        <div className={styles.frame} data-left={left || undefined} aria-hidden={left || undefined}>
          <div
            className={styles.scroller}
            ref={scroller}
            role="log"
            aria-label="对话"
            aria-live="off"
            tabIndex={-1}
          >
            <div className={styles.content}>
              <div className={styles.book} ref={book}>
                <Kept first={rows[0]?.key} left={left} place={place} onLeave={onLeave}>
                  {(gone > 0 ? chapters.slice(gone) : chapters).map((chapter) => (
                    <Sections key={chapter.key} chapter={chapter} sight={sight} />
                  ))}
                </Kept>
              </div>
              {!left && <Running lines={lines} look={bot.look} bots={bots} waiting={approvals.length > 0} />}
              {!left && <Needs approvals={approvals} />}
            </div>
          </div>
          {since !== undefined && !left && (
            <ToEnd rows={rows} since={since} onClick={() => place.current?.follow(true)} />
          )}
          {!left && <SidePage busy={busy} />}
        </div>
      </Today>
    </InCompany>
  );
}

type Sighted = { sight: RefObject<Sight | undefined> };

const Sections = memo(function Sections({ chapter, sight }: { chapter: Chapter } & Sighted) {
  return (
    <div className={styles.chapter}>
      {chapter.items.map((section) => (
        <Rows key={section.key} section={section} sight={sight} />
      ))}
    </div>
  );
});

const Rows = memo(function Rows({ section, sight }: { section: Section } & Sighted) {
  const [drawn, draw] = useState(section.near);
  const element = useRef<HTMLDivElement>(null);
  useEffect(
    () => (drawn ? undefined : sight.current?.add(element.current!, () => draw(true))),
    [drawn, sight],
  );
  return (
    <div
      ref={element}
      className={styles.section}
      style={drawn ? undefined : { height: heightOf(section) }}
      data-part={section.key}
      data-far={section.near ? undefined : ""}
    >
      {drawn && section.items.map((row) => <Line key={row.key} row={row} />)}
    </div>
  );
});
