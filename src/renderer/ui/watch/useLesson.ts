import { useCallback, useEffect, useRef, useState } from "react";
import { shape, string } from "../../../shared/read.ts";
import { useWords } from "../kit/words.ts";
import type { Stage } from "./Head.tsx";
import { plainReason } from "./reasons.ts";
import type { WatchSession } from "./session.ts";
import { keepable, readSteps, type TeachStep, teachMessage } from "./steps.ts";
import { useWatched } from "./useSession.ts";
import type { WatchProps } from "./Watch.tsx";

type Lesson = Pick<WatchProps, "teach" | "onTaught" | "onClose">;

const none: readonly TeachStep[] = [];

const unnamed = { title: "", when: "" };
const readNames = shape({ title: string, when: string });
/** What the person calls the task, and when the Bot is to do it so. */
export type Names = typeof unnamed;

/**
 * From a look at the browser to a task that the Bot was shown there, stage by stage. What was shown outlives the page:
 * the next lesson may go on with it.
 */
export function useLesson(session: WatchSession, { teach, onTaught, onClose }: Lesson) {
  const steps = useWatched(session, "steps");
  const [kept, keep, forgetSteps] = useWords("lesson", none, readSteps);
  const [names, setNames, forgetNames] = useWords("lesson names", unnamed, readNames);
  const [stage, setStage] = useState<Stage>(teach ? "start" : "watch");
  const [opening, setOpening] = useState(false);
  const [problem, setProblem] = useState("");
  const [sent, setSent] = useState(false);

  const open = () => {
    setProblem("");
    return session.open().catch((error) => setProblem(plainReason(error)));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    if (!teach) void open();
  }, []);

  useRecording(session, stage === "teach");

  const forget = useCallback(() => {
    forgetSteps();
    forgetNames();
  }, [forgetSteps, forgetNames]);

  const taught = stage === "teach" || stage === "review";
  useEffect(() => {
    if (taught && !sent && steps.length > 0) keep(keepable(steps));
  }, [taught, sent, steps, keep]);
  // Whoever closes it has let go of it; only the end of the page has asked nobody.
  const holds = useRef(taught);
  holds.current = taught;
  useEffect(() => () => void (holds.current && forget()), [forget]);

  /** Answers whether it has begun. */
  const begin = async (address?: string): Promise<boolean> => {
    setOpening(true);
    setProblem("");
    try {
      if (address) await session.request("POST", "/tabs/open", { url: address });
      setStage("teach");
      await session.open();
      return true;
    } catch (error) {
      session.setSteps(() => []);
      setProblem(error instanceof Error && error.message ? plainReason(error) : "打不开");
      return false;
    } finally {
      setOpening(false);
    }
  };

  const finish = async () => {
    setStage("review");
    await session.give();
    // What could not arrive has left the lesson by now.
    session.stopRecording();
  };

  const send = () => {
    setSent(true);
    void onTaught(teachMessage(names.title, names.when, steps, session.snapshot().css?.width));
    forget();
  };
  // Whoever has closed it by then may be watching the next Bot.
  useEffect(() => {
    if (!sent) return;
    const closing = setTimeout(onClose, 900);
    return () => clearTimeout(closing);
  }, [sent, onClose]);

  return {
    stage,
    opening,
    problem,
    sent,
    /** The person has shown something that the Bot wasn't taught yet. */
    unsent: !sent && steps.some(({ kind }) => kind !== "open"),
    open,
    begin,
    /** So many steps of an earlier lesson were not handed over. */
    left: kept.length,
    resume() {
      session.setSteps(() => kept);
      setStage("review");
      void open();
    },
    teach: () => setStage(stage === "watch" && kept.length > 0 ? "start" : "teach"),
    finish,
    names,
    setNames,
    send,
  };
}

/** While the person teaches, the browser is theirs and each of their steps is recorded. */
function useRecording(session: WatchSession, teaching: boolean): void {
  const phase = useWatched(session, "phase");
  const control = useWatched(session, "control");
  const recording = useWatched(session, "recording");
  const problem = useWatched(session, "problem");
  useEffect(() => {
    if (!teaching || phase !== "live") return;
    if (control === "mine" && !recording)
      session[session.snapshot().steps.length > 0 ? "resumeRecording" : "startRecording"]();
    if (control !== "off") return;
    // A service that keeps refusing is not asked without a pause.
    const again = setTimeout(() => void session.take(), problem ? 3000 : 0);
    return () => clearTimeout(again);
  }, [teaching, phase, control, recording, problem, session]);
}
