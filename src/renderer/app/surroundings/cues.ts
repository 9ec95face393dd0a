import { useEffect, useState } from "react";
import type { Cue } from "../model/mood.ts";

/** How long each cue plays. */
const cueMs: Readonly<Record<Cue, number>> = { glance: 1600, cheer: 900, oops: 700 };

const eventName = "halvex-cue";
const glanceRestMs = 500;

interface Fired {
  /** The chat. */
  id: string;
  cue: Cue;
  at: number;
}

const pageTarget: EventTarget = globalThis.window ?? new EventTarget();

export function createCues(target = pageTarget, now: () => number = Date.now) {
  const last = new Map<string, Fired>();

  /** Lets a Bot's figure answer what the person did; a glance never cuts another cue short. */
  return function cue(id: string, kind: Cue): void {
    const at = now();
    const before = last.get(id);
    const restMs = before && (before.cue === "glance" ? glanceRestMs : cueMs[before.cue]);
    if (kind === "glance" && restMs && at - before.at < restMs) return;
    const detail: Fired = { id, cue: kind, at };
    last.set(id, detail);
    target.dispatchEvent(new CustomEvent(eventName, { detail }));
  };
}

export const cue = createCues();

/** The cue that plays now for a chat. */
export function useCue(id: string): Cue | undefined {
  const [fired, setFired] = useState<Fired>();
  useEffect(() => {
    const hear = (event: Event) => {
      const { detail } = event as CustomEvent<Fired>;
      if (detail.id === id) setFired(detail);
    };
    pageTarget.addEventListener(eventName, hear);
    return () => {
      pageTarget.removeEventListener(eventName, hear);
      setFired(undefined);
    };
  }, [id]);
  useEffect(() => {
    if (!fired) return undefined;
    const timer = setTimeout(() => setFired(undefined), cueMs[fired.cue] - (Date.now() - fired.at));
    return () => clearTimeout(timer);
  }, [fired]);
  return fired?.id === id ? fired.cue : undefined;
}
