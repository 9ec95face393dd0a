import { useEffect, useRef, useState } from "react";
import type { SignIn } from "../../../shared/records.ts";
import { useActing } from "../kit/acting.ts";
import { usePage } from "../kit/page.ts";
import type { ConnectProps } from "./Connect.tsx";

const isCancelled = (error: unknown) => error instanceof Error && error.message.includes("取消");

/** The ways to a gateway: with a code, or by signing in. `idle` while the link isn't on its way there. */
export function useJoining(idle: boolean, apple: ConnectProps["apple"]) {
  const { host } = usePage();
  const [asking, setAsking] = useState(false);
  const [opened, setOpened] = useState<SignIn>();
  const { busy, problem, act, tell } = useActing();
  /** The sign-in that was asked for last. */
  const asked = useRef(0);

  useEffect(() => {
    if (idle) return;
    asked.current++;
    setOpened(undefined);
    tell();
  }, [idle, tell]);

  const pair = (text: string) => void act("pair", () => host.pair(text.trim()));

  const signIn = (address?: string, via?: string) => {
    const run = ++asked.current;
    void act(
      `sign in ${via}`,
      () => host.signIn(address, via),
      (started) => {
        if (run !== asked.current) return;
        setOpened(started ?? undefined);
        // Without an address nobody knows where to sign in.
        setAsking(!started);
      },
    );
  };

  const withApple = () => {
    if (!apple) return signIn(undefined, "apple");
    void act("apple", () =>
      apple().catch((error) => {
        if (!isCancelled(error)) throw error;
      }),
    );
  };

  const cancel = () => {
    setOpened(undefined);
    host.cancelSignIn();
  };
  return {
    /** The person is to say where they go. */
    asking,
    setAsking,
    /** They sign in in their browser. */
    opened,
    problem,
    appleBusy: busy === "apple",
    pair,
    signIn,
    withApple,
    cancel,
  };
}
