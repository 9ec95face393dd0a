import { createContext, use, useCallback, useEffect, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { useTeller } from "./page.ts";
import { whenWritten } from "./pauses.ts";

export interface Acting {
  /** The name of what is being done; empty while all rests. */
  busy: string;
  /** Why the last one failed; empty when it did not. */
  problem: string;
  /** What was told last, where that is no failure. */
  note: string;
  /**
   * Does what a press asks for, one thing at a time. Only `done` closes, opens and leads on, for it runs only while the
   * person is still here. `failed` says what has not come about: "没删掉".
   */
  act<T>(name: string, work: () => Promise<T>, done?: (made: T) => void, failed?: string): Promise<void>;
  /** For what may come several times at once, as files do that are dropped: no part of it counts for a second press. */
  beside<T>(work: () => Promise<T>, done?: (made: T) => void, failed?: string): Promise<void>;
  /** Says this in place of what was told last; nothing takes that away. */
  tell(note?: string): void;
}

/** What stands around: a failure that is told elsewhere begins with it. */
export const Named = createContext("");

/** The name of something within that, with all that stands around it. */
export const useNamed = (name: string): string => [use(Named), name].filter(Boolean).join(" · ");

/** Presses of the same thing so close in time are one double click. */
const soon = 400;

/** A key that presses is held down. */
let held = false;
const hear = (event: Event) => {
  held = event instanceof KeyboardEvent && event.repeat && /^(?:Enter| )$/.test(event.key);
};
for (const name of ["keydown", "keyup", "pointerdown"]) globalThis.addEventListener?.(name, hear, true);

/** That there is no link is told as long as it is so. */
const isOffline = (problem: string): boolean => problem.includes("还没连上");

const nothing = { problem: "", note: "" };

/**
 * What one thing on the screen does for the person. What fails after they have left it is told in the chat in view. Rows
 * of a list have one each; the name of a switch holds its value, for whoever changes their mind is no double click.
 */
export function useActing(): Acting {
  const [busy, setBusy] = useState("");
  const [told, setTold] = useState(nothing);
  const teller = useTeller();
  const place = use(Named);
  const here = useRef(false);
  const running = useRef(false);
  const pressed = useRef({ name: "", at: Number.NEGATIVE_INFINITY });
  useEffect(() => {
    here.current = true;
    return () => {
      here.current = false;
    };
  }, []);

  const offline = isOffline(told.problem);
  useEffect(() => (offline ? gatewayBack.subscribe(() => setTold(nothing)) : undefined), [offline]);

  function tellElsewhere(problem: string): void {
    const takeBack = teller?.(problem);
    if (!takeBack || !isOffline(problem)) return;
    const end = gatewayBack.subscribe(() => {
      end();
      takeBack();
    });
  }

  async function beside<T>(work: () => Promise<T>, done?: (made: T) => void, failed = "") {
    setTold(nothing);
    try {
      const made = await work();
      // They may be writing on behind what is done.
      await new Promise<void>(whenWritten);
      if (here.current) done?.(made);
    } catch (error) {
      const problem = [failed, messageOf(error)].filter(Boolean).join("：");
      if (here.current) setTold({ problem, note: "" });
      else tellElsewhere([place, problem].filter(Boolean).join("："));
    }
  }

  async function act<T>(name: string, work: () => Promise<T>, done?: (made: T) => void, failed?: string) {
    const before = pressed.current;
    // On a slow computer the second press of a double click may be heard much later than it was made.
    const at = globalThis.event?.timeStamp ?? performance.now();
    pressed.current = { name, at };
    if (running.current || held || (before.name === name && at - before.at < soon)) return;
    running.current = true;
    setBusy(name);
    const alone = async () => {
      try {
        return await work();
      } finally {
        running.current = false;
        setBusy("");
      }
    };
    await beside(alone, done, failed);
  }

  const tell = useCallback((note = "") => setTold({ problem: "", note }), []);
  return { busy, ...told, act, beside, tell };
}
