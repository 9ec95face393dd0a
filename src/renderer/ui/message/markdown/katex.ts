import katex from "katex";
import "katex/dist/katex.css";

const longest = 5000;

/** A few definitions can multiply a formula until it takes the window down. */
const defining = /\\(?:[gex]?def|(?:re)?newcommand|providecommand)(?![a-z])/i;

/** What can draw beside its own place: lengths, overlaps and negative space. */
const moving = /\\!|lap(?![a-z])|smash|\\neg\w+space|\d\s*(?:em|ex|in|[mc]m|p[tcx]|[nd]d|[nc]c|bp|sp|mu)/i;

function source(text: string, element: HTMLElement): void {
  element.textContent = text;
  element.style.color = "var(--error)";
}

/** Draws a formula; one that can't be read shows its source, marked as an error. */
export function drawFormula(text: string, element: HTMLElement, display: boolean): void {
  element.toggleAttribute("data-clipped", moving.test(text));
  if (text.length > longest || defining.test(text)) {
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
  } catch {
    source(text, element);
  }
}
