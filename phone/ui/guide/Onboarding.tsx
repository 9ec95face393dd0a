/** The first-run guide. */
export function Onboarding(_: { fresh: boolean; onDone(): void }) {
  return null;
}
