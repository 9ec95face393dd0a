import { useEffect, useRef, useState } from "react";
import type { SignIn } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { usePage } from "../kit/page.ts";
import type { ConnectProps } from "./Connect.tsx";

/** The ways to a gateway: with a code, or by signing in. `idle` while the link isn't on its way there. */
export function useJoining(idle: boolean, apple: ConnectProps["apple"]) {
  const { host } = usePage();
  const [asking, setAsking] = useState(false);
  const [opened, setOpened] = useState<SignIn>();
  const [problem, setProblem] = useState("");
  const [appleBusy, setAppleBusy] = useState(false);
  /** The sign-in that was asked for last. */
  const asked = useRef(0);

  useEffect(() => {
    if (idle) return;
    asked.current++;
    setOpened(undefined);
  }, [idle]);

  const pair = (text: string) => {
    setProblem("");
    host.pair(text.trim()).catch((error) => setProblem(messageOf(error)));
  };

  const signIn = async (address?: string, via?: string) => {
    const run = ++asked.current;
    setProblem("");
    try {
      const started = await host.signIn(address, via);
      if (run !== asked.current) return;
      setOpened(started ?? undefined);
      // Without an address nobody knows where to sign in.
      setAsking(!started);
    } catch (error) {
      if (run === asked.current) setProblem(messageOf(error));
    }
  };

  const withApple = async () => {
    if (!apple) return signIn(undefined, "apple");
    setProblem("");
    setAppleBusy(true);
    await apple().catch((error) => {
      const told = messageOf(error);
      if (!told.includes("取消")) setProblem(told);
    });
    setAppleBusy(false);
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
    appleBusy,
    pair,
    signIn,
    withApple,
    cancel,
  };
}
