import { useEffect, useRef, useState } from "react";
import type { LinkState, SignIn } from "../../../shared/records.ts";
import { useActing } from "../kit/acting.ts";
import { usePage, useSource } from "../kit/page.ts";
import type { ConnectProps } from "./Connect.tsx";

const isCancelled = (error: unknown) => error instanceof Error && error.message.includes("取消");

/** The ways to a gateway: with a code, or by signing in. */
export function useJoining(apple: ConnectProps["apple"]) {
  const { host, link } = usePage();
  const now = useSource(link);
  /** The link isn't on its way there. */
  const idle = now.phase !== "connecting" && now.phase !== "approval";
  const [asking, setAsking] = useState(false);
  const [opened, setOpened] = useState<SignIn>();
  const { busy, problem, act, tell } = useActing();
  /** How the link stood when the person began to sign in: why an earlier try failed is of no use any more. */
  const [past, setPast] = useState<LinkState>();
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
    setPast(now);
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
    idle,
    /** Why the link leads nowhere. */
    reason: now === past && !now.locked ? undefined : now.reason,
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
