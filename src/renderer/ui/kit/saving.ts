import { useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";

/** How far the saving of a file is, for the row that offers it. `work` ends with "saved" unless the person gave up. */
export function useSaving(work: () => Promise<string>) {
  const [state, setState] = useState<"idle" | "busy" | "done">("idle");
  const [problem, setProblem] = useState("");
  const save = async () => {
    setState("busy");
    setProblem("");
    try {
      setState((await work()) === "saved" ? "done" : "idle");
    } catch (error) {
      setProblem(messageOf(error));
      setState("idle");
    }
  };
  return { state, problem, save };
}
