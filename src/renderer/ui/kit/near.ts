import { type RefObject, useEffect, useState } from "react";

const margin = "1200px";

/** Whether an element has come near to what is seen: the parts of a long list are drawn only then, and stay. */
export function useNear(place: RefObject<HTMLElement | null>, from = false): boolean {
  const [near, setNear] = useState(from);
  useEffect(() => {
    if (near || !place.current) return;
    const observer = new IntersectionObserver((seen) => setNear(seen.some((one) => one.isIntersecting)), {
      rootMargin: margin,
      scrollMargin: margin,
    });
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [near, place]);
  return near;
}
