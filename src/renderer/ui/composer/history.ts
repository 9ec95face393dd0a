import type { Change, Place } from "./rows.ts";

/** Typing in one go is taken back in one go; a quote, a pasted text or a name each alone. */
export type Kind = "type" | "delete" | "outside" | "whole";

interface Step extends Change {
  kind: Kind;
  /** Where the caret was before. */
  from: Place;
  time: number;
}

export interface History {
  add(change: Change, from: Place, kind: Kind): void;
  /** What follows is a step of its own. */
  rest(): void;
  undo(): Change | undefined;
  redo(): Change | undefined;
}

const pauseMs = 1000;
const most = 500;

const same = (one: Place, other: Place): boolean => one.row === other.row && one.at === other.at;

/** The way back through the changes of a draft, and forth again. */
export function createHistory(now: () => number = () => performance.now()): History {
  let done: Step[] = [];
  let undone: Step[] = [];
  let open = false;

  return {
    add(change, from, kind) {
      const last = done.at(-1);
      const time = now();
      undone = [];
      if (
        open &&
        last?.kind === kind &&
        kind !== "whole" &&
        last.at === change.at &&
        last.after.length === change.before.length &&
        (kind === "outside" || (same(last.caret, from) && time - last.time < pauseMs))
      ) {
        done[done.length - 1] = { ...last, after: change.after, caret: change.caret, time };
        return;
      }
      open = true;
      done = [...done.slice(1 - most), { ...change, kind, from, time }];
    },

    rest() {
      open = false;
    },

    undo() {
      const step = done.pop();
      if (!step) return undefined;
      undone.push(step);
      open = false;
      return { at: step.at, before: step.after, after: step.before, caret: step.from };
    },

    redo() {
      const step = undone.pop();
      if (step) done.push(step);
      return step;
    },
  };
}
