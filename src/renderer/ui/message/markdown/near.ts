const waiting = new WeakMap<Element, () => void>();
let observer: IntersectionObserver | undefined;

/** Runs once the element is about to come into view; answers how to call it off. */
export function whenNear(element: Element, run: () => void): () => void {
  observer ??= new IntersectionObserver(
    (entries, self) => {
      for (const { target, isIntersecting } of entries) {
        if (!isIntersecting) continue;
        self.unobserve(target);
        waiting.get(target)?.();
      }
    },
    { rootMargin: "600px" },
  );
  const { unobserve } = observer;
  waiting.set(element, run);
  observer.observe(element);
  return () => unobserve.call(observer, element);
}
