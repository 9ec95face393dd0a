import { useEffect } from "react";
import type { WatchSession } from "./session.ts";
import { useWatched } from "./useSession.ts";

/** While the person teaches, the browser is theirs and each of their steps is recorded. */
export function useRecording(session: WatchSession, teaching: boolean): void {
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
