/** Brings one child of a scrolling element to its middle, and scrolls nothing around it. */
export function center(scroller: HTMLElement | null, index: number): void {
  const child = scroller?.children[index] as HTMLElement | undefined;
  if (!scroller || !child) return;
  const outer = scroller.getBoundingClientRect();
  const inner = child.getBoundingClientRect();
  scroller.scrollBy({
    left: inner.left + inner.width / 2 - (outer.left + outer.width / 2),
    top: inner.top + inner.height / 2 - (outer.top + outer.height / 2),
    behavior: matchMedia("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth",
  });
}
