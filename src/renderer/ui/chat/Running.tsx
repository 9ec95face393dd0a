import { memo, useEffect, useReducer, useRef } from "react";
import { flushSync } from "react-dom";
import type { Roster } from "../../app/model/bots.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { type LiveTurn, sameFace } from "../../app/model/live.ts";
import type { Look } from "../../app/model/looks.ts";
import { followed, reply, wordsOf } from "../../app/model/running-words.ts";
import { pageStore } from "../../app/store/store.ts";
import { toHalfBeat } from "../kit/beat.ts";
import { BotBody } from "../message/BotBody.tsx";
import { Linger } from "../message/Linger.tsx";
import { Activity } from "./Activity.tsx";
import styles from "./Running.module.css";
import { gapBetween } from "./rows.ts";

/** Whoever shows something of a running reply waits here for the next frame, which draws all of it in one go. */
const due = new Set<() => void>();
let waits = false;

function drawSoon(draw: () => void): void {
  due.add(draw);
  if (waits) return;
  waits = true;
  setTimeout(() => requestAnimationFrame(drawAll), toHalfBeat());
}

function drawAll(): void {
  waits = false;
  const all = [...due];
  due.clear();
  flushSync(() => {
    for (const draw of all) draw();
  });
}

/** The reply in progress, drawn anew at this pace, however many words have come. */
export function useLive(key?: string): LiveTurn | undefined {
  const store = pageStore();
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const turn = key === undefined ? undefined : store.snapshot().live[key];
  const drawn = useRef(turn);
  drawn.current = turn;
  useEffect(() => {
    if (key === undefined) return;
    const changed = () => store.snapshot().live[key] !== drawn.current;
    const look = () => changed() && draw();
    const later = () => changed() && drawSoon(look);
    later();
    const end = store.subscribe(later, true);
    return () => {
      end();
      due.delete(look);
    };
  }, [store, key]);
  return turn;
}

interface RunningProps {
  /** Whose reply it is. */
  session: string;
  lines: readonly ChatLine[];
  /** The last of them that is drawn. */
  above?: ChatLine;
  look: Look;
  bots: Roster;
  /** Approvals wait for the person. */
  waiting: boolean;
}

/** The reply in progress, apart from all that stands: a word costs the chat above nothing. */
export function Running({ session, lines, above, look, bots, waiting }: RunningProps) {
  const turn = useLive(session);
  return (
    <>
      {turn &&
        wordsOf(turn, lines).map((text, index) => (
          <div key={index} style={{ marginTop: gapBetween(index === 0 ? above : reply, reply) }}>
            <BotBody text={followed(text)} />
          </div>
        ))}
      <Doing key={session} turn={useFaced(turn)} look={look} bots={bots} waiting={waiting} />
    </>
  );
}

/** What the Bot does, where the words of its reply stand among the rows. */
export function Working({ session, ...rest }: Omit<RunningProps, "lines" | "above">) {
  return <Doing key={session} turn={useFaced(useLive(session))} {...rest} />;
}

/** The turn as it was when it last came to look otherwise. */
function useFaced(turn: LiveTurn | undefined): LiveTurn | undefined {
  const faced = useRef(turn);
  if (!turn || !faced.current || !sameFace(faced.current, turn)) faced.current = turn;
  return faced.current;
}

type DoingProps = Omit<RunningProps, "session" | "lines" | "above"> & { turn?: LiveTurn };

/** What the Bot is doing, below its words. */
const Doing = memo(function Doing({ turn, look, bots, waiting }: DoingProps) {
  const workers = turn?.workers?.map((id) => bots.get(id)?.name ?? id);
  const alone = turn?.workers?.length === 1 ? bots.get(turn.workers[0]!) : undefined;
  return (
    <Linger show={turn !== undefined}>
      {turn && (
        <div className={styles.activity}>
          <Activity
            turn={turn}
            workers={workers}
            look={alone?.look ?? look}
            mood={waiting ? "waiting" : undefined}
            waiting={waiting}
          />
        </div>
      )}
    </Linger>
  );
});
