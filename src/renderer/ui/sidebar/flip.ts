/**
 * Lets entries glide to their new places after one was pinned or unpinned. Elements of the list carry `data-flip`
 * ("tile:<id>", "row:<id>", "rail:<id>", "head:<section>"), their avatars "face:" before that, and what fades in
 * once an entry has changed its form `data-fade`.
 */
export interface Places {
  boxes: ReadonlyMap<string, DOMRect>;
  /** The entry that is being pinned or unpinned. */
  mover: string;
}

const elementsIn = (list: HTMLElement) => list.querySelectorAll<HTMLElement>("[data-flip]");

const boxesIn = (list: HTMLElement) =>
  new Map(
    Array.from(elementsIn(list), (element) => [element.dataset.flip!, element.getBoundingClientRect()]),
  );

export const capture = (list: HTMLElement | null, mover: string): Places | undefined =>
  list ? { boxes: boxesIn(list), mover } : undefined;

/** A spring, as the browser takes it. */
function springEasing(): string {
  const steps = 24;
  const seconds = 0.34;
  const omega = Math.sqrt(1000);
  const zeta = 63 / (2 * omega);
  const points = Array.from({ length: steps + 1 }, (_, step) => {
    const time = (seconds * step) / steps;
    const rest = Math.exp(-zeta * omega * time) * Math.cos(omega * Math.sqrt(1 - zeta ** 2) * time);
    const value = step === steps ? 1 : 1 - rest;
    return `${value.toFixed(4)} ${((100 * step) / steps).toFixed(1)}%`;
  });
  return `linear(${points.join(", ")})`;
}

export const glide = { duration: 340, easing: springEasing() };

const appear = (element: HTMLElement, duration: number, delay = 0) =>
  element.animate({ opacity: [0, 1] }, { duration, delay, easing: "ease-out", fill: "backwards" });

function move(element: HTMLElement, from: DOMRect, to: DOMRect, resize = false): void {
  const x = from.left - to.left;
  const y = from.top - to.top;
  if (!resize && Math.abs(x) < 0.5 && Math.abs(y) < 0.5) return;
  const scale = resize && to.width > 0 ? from.width / to.width : 1;
  element.animate(
    [
      { transformOrigin: "0 0", transform: `translate(${x}px, ${y}px) scale(${scale})` },
      { transformOrigin: "0 0", transform: "none" },
    ],
    glide,
  );
}

/** Plays from the places before to those that the elements have now; call it before the screen is painted. */
export function play(list: HTMLElement | null, { boxes, mover }: Places): void {
  if (!list || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const now = boxesIn(list);
  for (const element of elementsIn(list)) {
    const key = element.dataset.flip!;
    if (key.startsWith("face:")) continue;
    const before = boxes.get(key);
    const other = before ? undefined : otherForm(boxes, key, mover);
    const face = other && element.querySelector<HTMLElement>("[data-flip^='face:']");
    const faceBefore = boxes.get(`face:${other}`);
    if (face && faceBefore) {
      move(face, faceBefore, now.get(face.dataset.flip!)!, true);
      for (const part of element.querySelectorAll<HTMLElement>("[data-fade]")) appear(part, 220, 90);
    } else if (before) move(element, before, now.get(key)!);
    else appear(element, 200);
  }
}

/** The mover as it stood in the list before. */
const otherForm = (boxes: Places["boxes"], key: string, mover: string): string | undefined =>
  key.endsWith(`:${mover}`)
    ? ["tile:", "row:", "rail:"].map((form) => form + mover).find((form) => boxes.has(form))
    : undefined;
