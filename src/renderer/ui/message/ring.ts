import { type FocusEvent, useState } from "react";

/**
 * Whether something within an element shows that it has the keyboard's focus; the element takes the handlers. The
 * focus that a press of the pointer leaves behind counts for nothing.
 */
export function useRing() {
  const [ringed, setRinged] = useState(false);
  const handlers = {
    // Menus that were opened from within tell of their focus, too.
    onFocus: ({ target, currentTarget }: FocusEvent) =>
      setRinged(currentTarget.contains(target) && target.matches(":focus-visible")),
    onBlur: () => setRinged(false),
  };
  return [ringed, handlers] as const;
}
