import { useEffect, useState } from "react";

/** So long a busy page may keep the rest waiting. */
const longest = 1000;

/** True once the first picture of the page is on the screen, and there is time for the rest. */
export function usePainted(): boolean {
  const [painted, set] = useState(false);
  useEffect(() => {
    let idle = 0;
    const frame = requestAnimationFrame(() => {
      idle = requestIdleCallback(() => set(true), { timeout: longest });
    });
    return () => {
      cancelAnimationFrame(frame);
      cancelIdleCallback(idle);
    };
  }, []);
  return painted;
}
