/**
 * How many pixels something may reach above an element, of those that it would like to: what reaches out of its part
 * of a long page is cut off.
 */
export function headroom(element: Element, wanted: number): number {
  const edge = element.closest("[data-part]")?.getBoundingClientRect().top ?? Number.NEGATIVE_INFINITY;
  return Math.min(wanted, Math.round(element.getBoundingClientRect().top - edge));
}
