import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { keyOf } from "../../app/store/keys.ts";
import type { Bot, StoreState } from "../../app/store/state.ts";
import { unread } from "../../app/store/status.ts";
import { useStore } from "../../app/store/store.ts";
import { rosterOf } from "../entry/roster.ts";
import { createGroups, type Group, heightOf } from "./groups.ts";
import { Kept } from "./Kept.tsx";
import { Line } from "./Line.tsx";
import styles from "./List.module.css";
import { Needs, useApprovals } from "./Needs.tsx";
import { type Anchor, keepPlace, type Place } from "./place.ts";
import { Running } from "./Running.tsx";
import { createRows } from "./rows.ts";
import { InCompany } from "./Spoken.tsx";
import { Today } from "./Stamp.tsx";
import { keepSight, type Sight } from "./sight.ts";
import { useClock } from "./steady.ts";
import { ToEnd } from "./ToEnd.tsx";
import { useView } from "./view.ts";

/** Where the reader left each chat whose end they were not at. */
const left = new Map<string, Anchor>();

function placeLeft(chat: string, { entry, lines }: StoreState): Anchor | undefined {
  const news = entry?.id === chat && unread(lines[chat], entry.seen) > 0;
  return news ? undefined : left.get(chat);
}

/** The conversation, from the first loaded line to the reply in progress; one for each chat. */
export function List({ bot }: { bot: Bot }) {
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
  const company = useMemo(() => ({ bots: rosterOf(now.bots), member: now.member }), [now.bots, now.member]);

  const [start] = useState(() => placeLeft(chat, store.snapshot()));
  const [makeRows] = useState(createRows);
  const [makeGroups] = useState(() => createGroups(window.innerHeight, start?.key));
  const rows = makeRows(lines, { hidden, seen, trails, threaded, busy, looking });
  const groups = makeGroups(rows);

  /** The last row when the reader left the end. */
  const [since, setSince] = useState<string>();
  const scroller = useRef<HTMLDivElement>(null);
  const place = useRef<Place>(undefined);
  const sections = useRef<HTMLDivElement>(null);
  const sight = useRef<Sight>(undefined);
  const latest = useRef({ rows, groups });
  latest.current = { rows, groups };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the list belongs to one chat
  useLayoutEffect(() => {
    const element = scroller.current!;
    let fetching = false;
    const earlier = async () => {
      if (fetching || !store.hasEarlier(chat)) return;
      fetching = true;
      await store.loadEarlier(chat);
      fetching = false;
    };
    const seen = keepSight(element, sections.current!);
    const kept = keepPlace(element, sections.current!, {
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
        const at = latest.current.groups.findIndex((one) => one.rows.some((row) => row.line.id === line));
        const section = sections.current?.children[at];
        if (section) seen.bring(section as HTMLElement);
        return element.querySelector<HTMLElement>(`[data-line="${CSS.escape(line)}"]`) ?? undefined;
      },
    };
    return () => {
      const anchor = kept.following ? undefined : kept.anchor();
      if (anchor) left.set(chat, anchor);
      else left.delete(chat);
      view.list = undefined;
      seen.end();
      kept.end();
    };
  }, []);

  const midnight = new Date().setHours(24, 0, 0, 0);
  useClock([midnight]);

  return (
    <InCompany value={company}>
      <Today value={midnight}>
        <div className={styles.frame}>
          <div
            className={styles.scroller}
            ref={scroller}
            role="log"
            aria-label="对话"
            aria-live="off"
            tabIndex={-1}
          >
            <div className={styles.content}>
              <div className={styles.sections} ref={sections}>
                <Kept first={rows[0]?.key} place={place}>
                  {groups.map((group) => (
                    <Section key={group.key} group={group} sight={sight} />
                  ))}
                </Kept>
              </div>
              <Running lines={lines} look={bot.look} bots={company.bots} waiting={approvals.length > 0} />
              <Needs approvals={approvals} />
            </div>
          </div>
          {since !== undefined && (
            <ToEnd rows={rows} since={since} onClick={() => place.current?.follow(true)} />
          )}
        </div>
      </Today>
    </InCompany>
  );
}

const Section = memo(function Section({
  group,
  sight,
}: {
  group: Group;
  sight: RefObject<Sight | undefined>;
}) {
  const [drawn, draw] = useState(group.near);
  const element = useRef<HTMLDivElement>(null);
  useEffect(
    () => (drawn ? undefined : sight.current?.add(element.current!, () => draw(true))),
    [drawn, sight],
  );
  return (
    <div
      ref={element}
      className={styles.section}
      style={drawn ? undefined : { height: heightOf(group) }}
      data-part=""
      data-far={group.near ? undefined : ""}
    >
      {drawn && group.rows.map((row) => <Line key={row.key} row={row} />)}
    </div>
  );
});
