import { type ComponentType, lazy, Suspense, useState } from "react";

/** A component that a page can begin without. */
export interface Part<P> {
  Later: ComponentType<P>;
  /** Set once its code is here. */
  ready?: ComponentType<P>;
}

const coming: (() => void)[] = [];

/** The first movement on the page brings what the next one may need. */
const bring = () => {
  for (const load of coming.splice(0)) load();
};
for (const movement of ["pointermove", "keydown"]) {
  globalThis.addEventListener?.(movement, bring, { once: true, capture: true, passive: true });
}

/** The code comes before the component is first drawn, or then. */
export function partOf<P extends object>(load: () => Promise<ComponentType<P>>): Part<P> {
  const part: Part<P> = { Later: lazy(async () => ({ default: await load() })) };
  coming.push(async () => {
    part.ready = await load().catch(() => undefined);
  });
  return part;
}

export function Needed<P extends object>({ part, props }: { part: Part<P>; props: P }) {
  const [Component] = useState(() => part.ready ?? part.Later);
  return (
    <Suspense>
      <Component {...props} />
    </Suspense>
  );
}
