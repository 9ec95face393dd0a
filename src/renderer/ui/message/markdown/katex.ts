import katex from "katex";
import "katex/dist/katex.css";

const longest = 5000;

/** A text whose formulas are made of more elements shows the others as they are written. */
const mostElements = 40_000;

/** By text: how many elements the formulas in it are made of. */
const sizes = new WeakMap<Element, number>();

/** Elements that stand deeper in each other than in any formula people write end the page. */
const isTooDeep = (element: Element, left = 300): boolean =>
  left === 0 || Array.from(element.children).some((child) => isTooDeep(child, left - 1));

/** A few definitions can multiply a formula until it takes the window down. */
const defining = /\\(?:[gex]?def|(?:re)?newcommand|providecommand)(?![a-z])/i;

/** What can draw beside its own place: lengths, overlaps and negative space. */
const moving = /\\!|lap(?![a-z])|smash|\\neg\w+space|\d\s*(?:em|ex|in|[mc]m|p[tcx]|[nd]d|[nc]c|bp|sp|mu)/i;

function source(text: string, element: HTMLElement): void {
  element.textContent = text;
  element.style.color = "var(--error)";
}

/** Draws a formula; one that can't be read shows its source, marked as an error. Call the answer when it goes. */
export function drawFormula(text: string, element: HTMLElement, display: boolean): () => void {
  const whole = element.closest("[data-notes]") ?? element;
  const others = sizes.get(whole) ?? 0;
  draw(text, element, display, others > mostElements);
  const size = element.getElementsByTagName("*").length;
  sizes.set(whole, others + size);
  return () => sizes.set(whole, sizes.get(whole)! - size);
}

function draw(text: string, element: HTMLElement, display: boolean, tooMany: boolean): void {
  element.toggleAttribute("data-clipped", moving.test(text));
  if (text.length > longest || tooMany || defining.test(text)) {
    source(text, element);
    return;
  }
  try {
    katex.render(text, element, {
      displayMode: display,
      throwOnError: false,
      strict: "ignore",
      errorColor: "var(--error)",
      maxSize: 10,
    });
    if (isTooDeep(element)) source(text, element);
  } catch {
    source(text, element);
  }
}
