import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { Confirm } from "./Confirm.tsx";

/** Goes on at once, or when the person has let go of what was written. */
type Guard = (next: () => void) => void;

const guards: Guard[] = [];

/** For a key or a link that takes away what is open: whoever holds written words there asks first. */
export const leave: Guard = (next) => {
  const guard = guards.at(-1);
  if (guard) guard(next);
  else next();
};

/** Stands before what is written as long as it is on the screen. */
function useGuard(guard: Guard): void {
  const latest = useRef(guard);
  useLayoutEffect(() => {
    latest.current = guard;
  });
  useLayoutEffect(() => {
    const mine: Guard = (next) => latest.current(next);
    guards.push(mine);
    return () => {
      guards.splice(guards.indexOf(mine), 1);
    };
  }, []);
}

interface Question {
  title: string;
  action: string;
}

/** Goes on, but asks first when something was written; the question goes into the dialog. */
export function useLeaving(
  written: () => boolean,
  { title, action }: Question,
): [leaving: Guard, question: ReactNode] {
  const [asked, setAsked] = useState<() => void>();
  const leaving: Guard = (next) => {
    if (written()) setAsked(() => next);
    else next();
  };
  useGuard(leaving);
  const question = asked && (
    <Confirm
      title={title}
      action={action}
      danger
      onConfirm={() => {
        setAsked(undefined);
        asked();
      }}
      onCancel={() => setAsked(undefined)}
    >
      刚才写的会丢掉。
    </Confirm>
  );
  return [leaving, question];
}

/** Closes a dialog, but asks first when something was written in it. */
export function useUnsaved(
  written: () => boolean,
  onClose: () => void,
): [close: () => void, question: ReactNode] {
  const [leaving, question] = useLeaving(written, { title: "就这样关掉？", action: "关掉" });
  return [() => leaving(onClose), question];
}
