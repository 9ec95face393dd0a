import { whileNear } from "./near.ts";

/** So little more is not worth a sign. */
const slack = 2;

/** Says in `data-more` at which sides of the box more of its content lies, so that its style can fade them. */
function mark(box: HTMLElement): void {
  const { scrollLeft, clientWidth, scrollWidth } = box;
  const left = scrollLeft > slack ? "left" : "";
  const right = scrollWidth - clientWidth - scrollLeft > slack ? "right" : "";
  const more = `${left} ${right}`.trim();
  if (more !== (box.dataset.more ?? "")) box.dataset.more = more;
}

const boxOf = (element: Element): HTMLElement => element.closest<HTMLElement>("[data-scrolls]")!;

let sizes: ResizeObserver | undefined;

/** It outlives every box, so it is made where it can hold on to none. */
const observeSizes = () =>
  new ResizeObserver((entries) => {
    for (const found of new Set(entries.map(({ target }) => boxOf(target)))) mark(found);
  });

/** A ref for a box that scrolls sideways and holds one element; the box carries `data-scrolls`. */
export function fadeEdges(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return undefined;
  sizes ??= observeSizes();
  const watched = [box, box.firstElementChild!];
  const scrolled = () => mark(box);
  return whileNear(box, () => {
    for (const element of watched) sizes!.observe(element);
    box.addEventListener("scroll", scrolled, { passive: true });
    return () => {
      for (const element of watched) sizes!.unobserve(element);
      box.removeEventListener("scroll", scrolled);
    };
  });
}
