import { type ReactNode, useEffect } from "react";
import { useStore } from "../../app/store/store.ts";
import { markOnboarded } from "../app/first-run.ts";

export interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  onDone(): void;
}

/** The first-run guide would cover the window: it is done at once. */
export function Onboarding({ onDone }: OnboardingProps): ReactNode {
  const [, { storage }] = useStore(() => undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    markOnboarded(storage);
    onDone();
  }, []);
  return null;
}
