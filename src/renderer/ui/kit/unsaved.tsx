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
export function useGuard(guard: Guard): void {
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

/** Closes a dialog, but asks first when something was written in it; the question goes into the dialog. */
export function useUnsaved(
  written: boolean | (() => boolean),
  onClose: () => void,
): [close: () => void, question: ReactNode] {
  const [asked, setAsked] = useState<() => void>();
  const guard: Guard = (next) => {
    if (typeof written === "function" ? written() : written) setAsked(() => next);
    else next();
  };
  useGuard(guard);
  const question = asked && (
    <Confirm
      title="就这样关掉？"
      action="关掉"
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
  return [() => guard(onClose), question];
}
