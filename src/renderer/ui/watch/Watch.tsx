/*
 * Shows a Bot's browser in a sheet and lets the person steer it or teach from it. One session made
 * from the tools is the shared state: the component watches single values of it, and hands the
 * session itself to the picture, the bar and the lesson panels, which act on it. useLesson holds
 * the stage, which picks the layout: "start" stands alone, while "teach" and "review" add a panel
 * to the picture.
 */
import { type ReactNode, useRef, useState } from "react";
import { useWritten } from "../kit/Field.tsx";
import { leave } from "../kit/layers.ts";
import { Sheet } from "../kit/Sheet.tsx";
import { Bar } from "./Bar.tsx";
import { Head } from "./Head.tsx";
import { Recording, Review, Start } from "./Lesson.tsx";
import { pill } from "./pill.ts";
import { Screen } from "./Screen.tsx";
import type { WatchTools } from "./session.ts";
import { useLesson } from "./useLesson.ts";
import { useSession, useShown, useWatched } from "./useSession.ts";
import styles from "./Watch.module.css";

/**
 * A missing doing differs from an empty one: for a live page that nobody has taken, pill says idle
 * for undefined, but busy for "".
 */
export interface WatchProps {
  /** Whose browser it is; nothing for a Bot that is gone. */
  name?: string;
  /** What the Bot does there now, in words; nothing while it rests. */
  doing?: string;
  tools: WatchTools;
  /** The person shows the Bot how something is done. */
  teach: boolean;
  /** Hands the Bot what it was taught. */
  onTaught(message: string): Promise<unknown>;
  onClose(): void;
  /** What the Bot says meanwhile. */
  answer?: ReactNode;
}

/** A Bot's computer as it is now: to look at, to take over, and to show the Bot a task there. */
export function Watch({ name, doing, tools, teach, onTaught, onClose, answer }: WatchProps) {
  // A Bot that is gone is called "Bot" in the labels, while Start and Review get 它 in the same
  // case.
  const bot = name ?? "Bot";
  const session = useSession(tools);
  const phase = useWatched(session, "phase");
  const control = useWatched(session, "control");
  const problem = useWatched(session, "problem");
  const shown = useShown(session);
  const lesson = useLesson(session, { teach, onTaught, onClose });
  const { stage } = lesson;
  const [full, setFull] = useState(false);
  // Lets a press on the picture move the focus into the bar, and lets stepBack see whether Escape
  // was typed there. It is null while no bar is drawn.
  const bar = useRef<HTMLInputElement>(null);
  const mine = control === "mine";
  // Input that failed comes back as the draft even when control is lost, so the bar has to stay
  // for as long as text stands in it.
  const unsent = useWatched(session, "draft") !== "";
  const [written, writing] = useWritten();

  // Escape undoes one thing at a time: the page gets it while the person steers from the bar, then
  // full view ends, then the sheet is left. With the focus in the bar, full view therefore stays.
  const stepBack = () => {
    // The session drops Escape without control, so the test for mine keeps the key from being
    // swallowed. The draft is not typed first, as it would be for Enter or Tab.
    if (mine && bar.current && document.activeElement === bar.current) void session.press("Escape");
    else if (full) setFull(false);
    else leave(onClose);
  };

  const [tone, label] = pill({ phase, control, shown, bot, doing });
  // Where the session and the lesson both report a problem, the session's is shown. Only Start
  // shows the lesson's alone.
  return (
    <Sheet
      label={`${bot} 的电脑`}
      onClose={onClose}
      onEscape={stepBack}
      asks={lesson.unsent ? { title: `还没教给 ${bot}，现在关掉？`, lost: "录下的步骤会丢掉。" } : undefined}
    >
      <div
        className={styles.frame}
        data-full={full || undefined}
        data-small={stage === "start" || undefined}
        data-unsaved={lesson.unsent || undefined}
      >
        <Head
          session={session}
          bot={bot}
          tone={tone}
          label={label}
          stage={stage}
          full={full}
          onTeach={lesson.teach}
          onFinish={lesson.finish}
          onFull={() => setFull(!full)}
        />
        {stage === "start" ? (
          <Start
            name={name ?? "它"}
            problem={lesson.problem}
            opening={lesson.opening}
            left={lesson.left}
            onResume={lesson.resume}
            onBegin={lesson.begin}
          />
        ) : (
          <div className={styles.body}>
            <div className={styles.main}>
              <Screen
                session={session}
                bot={bot}
                busy={tone === "busy"}
                onPressed={() => bar.current?.focus()}
                onRetry={() => void lesson.open()}
              />
              {answer && (
                <div className={styles.said} role="status">
                  {answer}
                </div>
              )}
              {/* The browser may be taken from whoever writes: what they write on stays there. */}
              {(mine || unsent || written) && stage !== "review" && (
                <div {...writing}>
                  <Bar session={session} ref={bar} />
                </div>
              )}
              {(problem || lesson.problem) && (
                <p className={styles.problem} role="alert">
                  {problem || lesson.problem}
                </p>
              )}
            </div>
            {stage === "teach" && <Recording session={session} />}
            {stage === "review" && (
              <Review
                session={session}
                name={name ?? "它"}
                sent={lesson.sent}
                onResume={lesson.teach}
                names={lesson.names}
                onNames={lesson.setNames}
                onSend={lesson.send}
              />
            )}
          </div>
        )}
      </div>
    </Sheet>
  );
}
