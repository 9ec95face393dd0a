/** So far, in pixels, a message must be pulled for a reply. */
export const replyAt = 56;
const furthest = 76;

/** How far a message moves for a pull: from the reply point on it resists. */
export function stretch(pull: number): number {
  if (pull <= replyAt) return Math.max(0, pull);
  return Math.min(furthest, replyAt + 2 * Math.sqrt(pull - replyAt));
}

/** How much of the reply sign shows, from 0 to 1. */
export const signShare = (moved: number): number => Math.min(1, Math.max(0, (moved - 6) / 50));

export interface Sample {
  /** In milliseconds. */
  at: number;
  by: number;
}

/** Whether the system scrolls on by itself after the fingers have left: each step is the same part of the one before. */
export function coasts(samples: readonly Sample[]): boolean {
  if (samples.length < 4 || samples.some(({ by }) => by < 0.5)) return false;
  const steps = samples.slice(1).map(({ at, by }, index) => {
    const before = samples[index]!;
    return { pause: at - before.at, ratio: by / before.by };
  });
  const ratios = steps.map(({ ratio }) => ratio);
  return (
    steps.every(({ pause, ratio }) => pause >= 12 && pause <= 20 && ratio >= 0.89 && ratio <= 0.95) &&
    Math.max(...ratios) - Math.min(...ratios) <= 0.015
  );
}
