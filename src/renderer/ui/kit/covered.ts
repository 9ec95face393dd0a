import { useLayoutEffect } from "react";

const cover = (element: Element, on: boolean) => {
  element.toggleAttribute("inert", on);
  element.toggleAttribute("data-covered", on);
};

/** Takes what lies behind out of reach and out of every frame, as long as something stands over all of it. */
export function useCovered(behind: () => Iterable<Element>): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is there when it comes
  useLayoutEffect(() => {
    const covered = [...behind()].filter((element) => element instanceof HTMLElement && !element.inert);
    for (const element of covered) cover(element, true);
    return () => {
      for (const element of covered) cover(element, false);
    };
  }, []);
}
