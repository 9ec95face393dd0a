/** How often what moves for long is drawn: as often as a drawn film, not with every frame of the screen. */
const beatMs = 125;
/** When it began to beat. */
let began = 0;
/** What ends within this time runs as smoothly as the screen does. */
const shortMs = 3000;

const looking = () => !document.hidden && document.hasFocus();

/** Its pose at the start of a round. */
const still = (animation: Animation) => {
  animation.currentTime = animation.effect?.getTiming().delay ?? 0;
};

/**
 * Figures, lights and eyes move for hours. They do so on one beat for the whole page, and stand still while its window
 * is hidden or without the focus; what is short then ends at once, so that whatever is new stands there.
 */
export function installBeat(): void {
  const moving = new Set<Animation>();
  let timer: ReturnType<typeof setInterval> | undefined;
  let last = 0;

  function step(): void {
    const now = performance.now();
    // After a rest they go on from where they were.
    const passed = Math.min(now - last, 2 * beatMs);
    last = now;
    for (const animation of moving) if (animation.playState !== "paused") moving.delete(animation);
    // All is read before anything is set: each turn between the two would cost a style of its own.
    const due = [...moving]
      .filter(({ effect }) => shown(effect))
      .map((animation) => ({
        animation,
        time: within(animation.effect, Number(animation.currentTime) + passed),
        end: Number(animation.effect?.getComputedTiming().endTime),
      }));
    for (const { animation, time, end } of due) {
      if (time >= end) animation.finish();
      else animation.currentTime = time;
    }
    if (moving.size === 0) look();
  }

  function look(): void {
    const runs = moving.size > 0 && looking();
    if (runs && timer === undefined) {
      began = performance.now();
      timer = setInterval(step, beatMs);
    }
    if (!runs) {
      clearInterval(timer);
      timer = undefined;
    }
  }

  function take({ target, pseudoElement }: AnimationEvent | TransitionEvent): void {
    const begun = (target as Element).getAnimations({ subtree: pseudoElement !== "" });
    for (const animation of begun) {
      if (animation.playState !== "running") continue;
      if (Number(animation.effect?.getComputedTiming().endTime) > shortMs) {
        animation.pause();
        moving.add(animation);
        if (!looking()) still(animation);
      } else if (!looking()) animation.finish();
    }
    look();
  }

  addEventListener("animationstart", take, true);
  addEventListener("transitionrun", take, true);
  const turn = () => {
    if (!looking()) moving.forEach(still);
    look();
  };
  for (const name of ["focus", "blur"]) addEventListener(name, turn);
  document.addEventListener("visibilitychange", turn);
}

/**
 * The words of a reply are drawn twice in each beat: often enough to flow, and every other time in the frame of what
 * moves. Each frame more has its price.
 */
export const toHalfBeat = (): number => beatMs / 2 - ((performance.now() - began) % (beatMs / 2));

/**
 * An endless animation stays in its first whole round: where another begins, the browser would draw once more to tell
 * of it.
 */
function within(effect: AnimationEffect | null, time: number): number {
  const { iterations, duration, delay = 0, direction = "normal" } = effect?.getTiming() ?? {};
  if (iterations !== Number.POSITIVE_INFINITY) return time;
  const round = Number(duration) * (direction.startsWith("alternate") ? 2 : 1);
  const first = delay + Math.ceil(Math.max(0, -delay) / round) * round;
  return time >= first + round ? time - round : time;
}

const shown = (effect: AnimationEffect | null): boolean =>
  effect instanceof KeyframeEffect &&
  effect.target?.checkVisibility({ contentVisibilityAuto: true }) === true;
