import { useEffect, useState } from "react";
import type { Stage } from "./Head.tsx";
import { plainReason } from "./reasons.ts";
import type { WatchSession } from "./session.ts";
import { teachMessage } from "./steps.ts";
import { useWatched } from "./useSession.ts";
import type { WatchProps } from "./Watch.tsx";

type Lesson = Pick<WatchProps, "teach" | "onTaught" | "onClose">;

/** From a look at the browser to a task that the Bot was shown there, stage by stage. */
export function useLesson(session: WatchSession, { teach, onTaught, onClose }: Lesson) {
  const steps = useWatched(session, "steps");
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

  const begin = async (address?: string) => {
    setOpening(true);
    setProblem("");
    try {
      if (address) await session.request("POST", "/tabs/open", { url: address });
      setStage("teach");
      await session.open();
    } catch (error) {
      session.setSteps(() => []);
      setProblem(error instanceof Error && error.message ? plainReason(error) : "打不开");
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

  return {
    stage,
    opening,
    problem,
    sent,
    /** The person has shown something that the Bot wasn't taught yet. */
    unsent: !sent && steps.some(({ kind }) => kind !== "open"),
    open,
    begin,
    teach: () => setStage("teach"),
    finish,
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
