/** So long a large range is added up or copied before the page may go on. */
const stepMs = 6;

/** Does what may be long between the frames; answers how to call it off. */
export function inSteps<T>(
  work: Generator<void, T>,
  done: (result: T) => void,
  fail?: (error: unknown) => void,
): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const goOn = () => {
    const until = performance.now() + stepMs;
    try {
      let step = work.next();
      while (!step.done && performance.now() < until) step = work.next();
      if (step.done) done(step.value);
      else timer = setTimeout(goOn);
    } catch (error) {
      fail?.(error);
    }
  };
  goOn();
  return () => clearTimeout(timer);
}
