/*
 * Draws the bar of a running meeting from the state passed in: title, status line, clock, two
 * level meters and, when unfolded, the transcript. The recording itself is controlled outside; the
 * buttons call `onStop` with the Bot chosen here, or `onLeave`. What is kept here is whether the
 * transcript is open and, in Elapsed, the present time. As new state comes in, the status line
 * shows the latest words in brief, while the transcript lists finished lines followed by those
 * still being spoken.
 */
import { useEffect, useRef, useState } from "react";
import { meetingClock, speakerOf } from "../../../shared/meeting.ts";
import type { MeetingState } from "../../../shared/records.ts";
import { useStore } from "../../app/store/store.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import styles from "./MeetingBar.module.css";

interface RecordingProps {
  meeting: MeetingState;
  bot: string;
  ending: boolean;
  /** The record stays among the others, and no Bot gets it now. */
  onLeave(): void;
  onStop(owner?: string): void;
}

/** The meeting that is being recorded: how long, how loud and what was said. */
export function Recording({ meeting, bot, ending, onLeave, onStop }: RecordingProps) {
  // The Bot named on the stop button: the meeting's own, else the chat's, or the default one if
  // the chat is a room. So a meeting without a Bot in room "r" with `defaultId` "a" offers "a". If
  // none is found, the button names nobody and `onStop` gets undefined.
  const [owner] = useStore(({ bots, defaultId }) => {
    const here = bots.find(({ id }) => id === bot);
    const fallback = here?.room ? defaultId : bot;
    return bots.find(({ id }) => id === meeting.bot) ?? bots.find(({ id }) => id === fallback);
  });
  const [open, setOpen] = useState(false);
  const { title, startedAt, status, lines, mic, system, levels, warnings, error } = meeting;
  // Both meters count as on during the start, when `mic` and `system` may still be false.
  const starting = status === "starting";

  // Once the meeting is over, the clock stands at the time of the last line, or 0 without lines,
  // instead of running on.
  return (
    <section className={styles.bar} aria-label="正在记会议">
      <div className={styles.top}>
        <i className={styles.dot} data-on={(status === "recording" && !meeting.over) || undefined} />
        <div className={styles.words}>
          <b title={title}>{title}</b>
          <p data-strong={Boolean(meeting.partial.me && !meeting.partial.them) || undefined}>
            {statusLine(meeting)}
          </p>
        </div>
        {meeting.over ? (
          <time className={styles.time}>{meetingClock(lines.at(-1)?.at ?? 0)}</time>
        ) : (
          <Elapsed since={startedAt} />
        )}
        <Meter label="我" value={levels.me} on={mic || starting} />
        <Meter label="电脑声音" value={levels.them} on={system || starting} />
        <Button size={28} tone="bare" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "收起" : `记录 ${lines.length}`}
        </Button>
        <Button
          size={28}
          tone="main"
          icon="stop"
          disabled={ending || status === "stopping"}
          onClick={() => onStop(owner?.id)}
        >
          {owner ? `结束，交给 ${owner.name}` : "结束"}
        </Button>
        {meeting.kept && <IconButton name="close" size={28} label="先不交，记录留着" onClick={onLeave} />}
      </div>
      {warnings.length > 0 && <p className={styles.warning}>{warnings.at(-1)}</p>}
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {open && <Transcript meeting={meeting} />}
    </section>
  );
}

function statusLine({ status, asking, partial, lines, over }: MeetingState): string {
  // Comes first, since `status` may still say "recording" when the meeting is over.
  if (over) return "已经停了";
  if (status === "starting")
    return asking ? `等你在系统弹窗里允许${asking === "speech" ? "语音识别" : "麦克风"}…` : "正在准备…";
  if (status === "stopping") return "正在收尾，把最后几句转完…";
  // `||` lets an empty partial fall through: with `them` "" and `me` "好" the line reads "好".
  return partial.them || partial.me || lines.at(-1)?.text || "正在听，还没有人说话";
}

function Elapsed({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  // The tick only refreshes `now`; the span is worked out from `since` at render, so a late tick
  // loses no time.
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <time className={styles.time}>{meetingClock(now - since)}</time>;
}

/** How loud one side is. */
function Meter({ label, value, on }: { label: string; value: number; on: boolean }) {
  // Clamped to 0 to 1 and rounded to whole percent: 1.7 gives 100, 0.426 gives 43 and so
  // `scaleX(0.43)`.
  const level = on ? Math.round(Math.min(1, Math.max(0, value)) * 100) : 0;
  return (
    <span className={styles.meter} data-off={!on || undefined} title={`${label}${on ? "在录" : "没在录"}`}>
      {label}
      <i>
        <i style={{ transform: `scaleX(${level / 100})` }} />
      </i>
    </span>
  );
}

function Transcript({ meeting: { lines, partial } }: { meeting: MeetingState }) {
  const list = useRef<HTMLOListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is said scrolls to the end
  useEffect(() => {
    // Runs after the new row is in the list, so `scrollHeight` already counts it.
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [lines.length, partial.me, partial.them]);
  // An empty partial gets no row, so silence leaves the finished lines alone.
  const speaking = (["them", "me"] as const).filter((who) => partial[who]);
  return (
    <ol className={styles.lines} ref={list}>
      {lines.map(({ who, text, at }, index) => (
        <li key={index}>
          <time>{meetingClock(at)}</time>
          <b>{speakerOf(who)}</b>
          <span>{text}</span>
        </li>
      ))}
      {speaking.map((who) => (
        <li key={who} data-partial>
          <time>…</time>
          <b>{speakerOf(who)}</b>
          <span>{partial[who]}</span>
        </li>
      ))}
      {lines.length + speaking.length === 0 && <li data-partial>说话的内容会出现在这里</li>}
    </ol>
  );
}
