import { useEffect, useRef, useState } from "react";
import { Confirm } from "../kit/Confirm.tsx";
import { Sheet } from "../kit/Sheet.tsx";
import { Bar } from "./Bar.tsx";
import { Head, type Stage } from "./Head.tsx";
import { Recording, Review, Start } from "./Lesson.tsx";
import { pill } from "./pill.ts";
import { plainReason } from "./reasons.ts";
import { Screen } from "./Screen.tsx";
import type { WatchTools } from "./session.ts";
import { teachMessage } from "./steps.ts";
import { useRecording } from "./useRecording.ts";
import { useSession, useShown, useWatched } from "./useSession.ts";
import styles from "./Watch.module.css";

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
}

/** A Bot's computer as it is now: to look at, to take over, and to show the Bot a task there. */
export function Watch({ name, doing, tools, teach, onTaught, onClose }: WatchProps) {
  const bot = name ?? "Bot";
  const session = useSession(tools);
  const phase = useWatched(session, "phase");
  const control = useWatched(session, "control");
  const problem = useWatched(session, "problem");
  const steps = useWatched(session, "steps");
  const shown = useShown(session);
  const [stage, setStage] = useState<Stage>(teach ? "start" : "watch");
  const [opening, setOpening] = useState(false);
  const [wrong, setWrong] = useState("");
  const [sent, setSent] = useState(false);
  const [full, setFull] = useState(false);
  const [draft, setDraft] = useState("");
  const [leaving, setLeaving] = useState(false);
  const bar = useRef<HTMLInputElement>(null);
  const mine = control === "mine";

  const open = () => {
    setWrong("");
    return session.open().catch((error) => setWrong(plainReason(error)));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    if (!teach) void open();
  }, []);

  useRecording(session, stage === "teach");

  const begin = async (address?: string) => {
    setOpening(true);
    setWrong("");
    try {
      if (address) await session.request("POST", "/tabs/open", { url: address });
      setStage("teach");
      await session.open();
    } catch (error) {
      session.setSteps(() => []);
      setWrong(error instanceof Error && error.message ? plainReason(error) : "打不开");
    }
    setOpening(false);
  };

  const finish = () => {
    session.stopRecording();
    setStage("review");
    void session.give();
  };

  const send = (title: string, when: string) => {
    setSent(true);
    void onTaught(teachMessage(title, when, steps, session.snapshot().css?.width));
  };
  // Whoever has closed it by then may be watching the next Bot.
  useEffect(() => {
    if (!sent) return;
    const closing = setTimeout(onClose, 900);
    return () => clearTimeout(closing);
  }, [sent, onClose]);

  /** Asks before a lesson is lost. */
  const leave = () => {
    if (!sent && steps.some(({ kind }) => kind !== "open")) setLeaving(true);
    else onClose();
  };

  const stepBack = () => {
    if (bar.current && document.activeElement === bar.current) void session.press("Escape");
    else if (full) setFull(false);
    else leave();
  };

  const [tone, label] = pill({ phase, control, shown, bot, doing });
  return (
    <Sheet label={`${bot} 的电脑`} onClose={leave} onEscape={stepBack}>
      <div className={styles.frame} data-full={full || undefined} data-small={stage === "start" || undefined}>
        <Head
          session={session}
          bot={bot}
          tone={tone}
          label={label}
          stage={stage}
          full={full}
          onTeach={() => setStage("teach")}
          onFinish={finish}
          onFull={() => setFull(!full)}
          onClose={leave}
        />
        {stage === "start" ? (
          <Start name={name ?? "它"} problem={wrong} opening={opening} onBegin={(url) => void begin(url)} />
        ) : (
          <div className={styles.body}>
            <div className={styles.main}>
              <Screen
                session={session}
                bot={bot}
                busy={tone === "busy"}
                onPressed={() => bar.current?.focus()}
                onRetry={() => void open()}
              />
              {mine && stage !== "review" && (
                <Bar session={session} ref={bar} draft={draft} onDraft={setDraft} />
              )}
              {(problem || wrong) && (
                <p className={styles.problem} role="alert">
                  {problem || wrong}
                </p>
              )}
            </div>
            {stage === "teach" && <Recording session={session} />}
            {stage === "review" && (
              <Review
                session={session}
                name={name ?? "它"}
                sent={sent}
                onResume={() => setStage("teach")}
                onSend={send}
              />
            )}
          </div>
        )}
      </div>
      {leaving && (
        <Confirm
          title={`还没教给 ${bot}，现在关掉？`}
          action="关掉"
          danger
          onCancel={() => setLeaving(false)}
          onConfirm={onClose}
        >
          录下的步骤会丢掉。
        </Confirm>
      )}
    </Sheet>
  );
}
