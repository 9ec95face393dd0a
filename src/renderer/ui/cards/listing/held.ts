import { useEffect, useState } from "react";

const tickMs = 30_000;
/** Timers can't wait longer; a hold that ends later is looked at again by then. */
const longestMs = 2 ** 31 - 1;

/** How many milliseconds a price is still held, as time goes by; nothing without a hold. */
export function useHeld(until?: number): number | undefined {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const start = Date.now();
    setNow(start);
    if (!until || until <= start) return;
    const refresh = () => setNow(Date.now());
    const ticking = setInterval(refresh, tickMs);
    const ending = setTimeout(refresh, Math.min(until - start + 50, longestMs));
    return () => {
      clearInterval(ticking);
      clearTimeout(ending);
    };
  }, [until]);
  return until ? Math.max(0, until - now) : undefined;
}
