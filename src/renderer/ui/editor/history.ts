import { type Caret, type Change, sameCaret } from "./rows.ts";

/**
 * Typing in one go is taken back in one go; a quote, a pasted text or a name each alone; what was dragged away
 * together with where it was dropped.
 */
export type Kind = "type" | "delete" | "outside" | "whole" | "drag";

interface Step extends Change {
  kind: Kind;
  /** Where the caret was before. */
  from: Caret;
  time: number;
}

interface History {
  add(change: Change, from: Caret, kind: Kind): void;
  /** The changes to be made, in their order. */
  undo(): Change[];
  redo(): Change[];
}

const pauseMs = 1000;
const most = 500;

/** The way back through the changes of a draft, and forth again. */
export function createHistory(now: () => number = () => performance.now()): History {
  let done: Step[] = [];
  let undone: Step[] = [];
  let open = false;

  function undoOne(): Change[] {
    const step = done.pop();
    if (!step) return [];
    undone.push(step);
    open = false;
    return [{ at: step.at, before: step.after, after: step.before, caret: step.from }];
  }

  function redoOne(): Change[] {
    const step = undone.pop();
    if (!step) return [];
    done.push(step);
    return [step];
  }

  return {
    add(change, from, kind) {
      const last = done.at(-1);
      const time = now();
      undone = [];
      if (
        open &&
        last?.kind === kind &&
        kind !== "whole" &&
        kind !== "drag" &&
        last.at === change.at &&
        last.after.length === change.before.length &&
        (kind === "outside" || (sameCaret(last.caret, from) && time - last.time < pauseMs))
      ) {
        done[done.length - 1] = { ...last, after: change.after, caret: change.caret, time };
        return;
      }
      open = true;
      done = [...done.slice(1 - most), { ...change, kind, from, time }];
    },

    undo: () => [...undoOne(), ...(done.at(-1)?.kind === "drag" ? undoOne() : [])],

    redo: () => [...redoOne(), ...(done.at(-1)?.kind === "drag" ? redoOne() : [])],
  };
}
