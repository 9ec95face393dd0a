const [cameNear, wentFar] = ["halvex-near", "halvex-far"];

const partOf = (element: Element): Element | null => element.closest("[data-part]");

const isFar = (part: Element | null): part is Element => part?.hasAttribute("data-far") === true;

/**
 * Tells what stands in a part of a long page whether the part is out of sight. The part carries `data-part`, and
 * `data-far` as long as it is.
 */
export function setFar(part: Element, far: boolean): void {
  part.toggleAttribute("data-far", far);
  part.dispatchEvent(new Event(far ? wentFar : cameNear));
}

/** Runs once the element is in view or close to it, after it has been painted; answers how to call it off. */
export function whenNear(element: Element, run: () => void): () => void {
  const part = partOf(element);
  if (isFar(part)) {
    part.addEventListener(cameNear, run, { once: true });
    return () => part.removeEventListener(cameNear, run);
  }
  const idle = requestIdleCallback(() => run(), { timeout: 500 });
  return () => cancelIdleCallback(idle);
}

/** Begins each time the element comes into view or close to it, and calls the answer when it goes. */
export function whileNear(element: Element, begin: () => () => void): () => void {
  const part = partOf(element);
  let end: (() => void) | undefined;
  const stop = () => {
    end?.();
    end = undefined;
  };
  const start = () => {
    end ??= begin();
  };
  if (!isFar(part)) start();
  part?.addEventListener(cameNear, start);
  part?.addEventListener(wentFar, stop);
  return () => {
    stop();
    part?.removeEventListener(cameNear, start);
    part?.removeEventListener(wentFar, stop);
  };
}
