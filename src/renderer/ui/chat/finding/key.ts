import { type RefObject, useEffect } from "react";
import { lies } from "../../kit/layers.ts";
import { commands } from "../../kit/mac.ts";
import { isSmall } from "../../kit/narrow.ts";
import type { View } from "../view.ts";

/** Looks for words in the chat by ⌘F, unless the focus is where other words stand, or nobody can see the chat. */
export function useFindKey(screen: RefObject<HTMLElement | null>, view: View | undefined): void {
  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      if (event.defaultPrevented || !view || !commands(event, "f") || lies("sheet", "question", "file"))
        return;
      if (!screen.current?.checkVisibility({ visibilityProperty: true })) return;
      event.preventDefault();
      // There an open thread lies over the bar.
      if (isSmall()) view.store.openThread();
      view.set({ finding: {} });
    };
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, [screen, view]);
}
