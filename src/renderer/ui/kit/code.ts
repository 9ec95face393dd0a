import { type ComponentType, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { whenWritten } from "./pauses.ts";

/** A view whose code is a file of its own. */
export interface Code<P> {
  load(): Promise<ComponentType<P>>;
  /** Set once the code is here. */
  ready?: ComponentType<P>;
}

interface Coming<P> {
  /** Absent until its code is here. */
  View?: ComponentType<P>;
  failed: boolean;
  again(): void;
}

/**
 * Brings the code when a view is first drawn; those drawn later have it at once. The view waits for the word that an
 * input method is writing meanwhile: it may take that one's field away.
 */
export function useCode<P>(code: Code<P>): Coming<P> {
  const [state, setState] = useState<"coming" | "failed" | "here">(code.ready ? "here" : "coming");
  useEffect(() => {
    if (state !== "coming") return;
    let gone = false;
    code.load().then(
      (View) => {
        code.ready = View;
        // At once: the next word may begin in a moment.
        whenWritten(() => gone || flushSync(() => setState("here")));
      },
      () => !gone && setState("failed"),
    );
    return () => {
      gone = true;
    };
  }, [code, state]);
  return {
    View: state === "here" ? code.ready : undefined,
    failed: state === "failed",
    again: () => setState("coming"),
  };
}
