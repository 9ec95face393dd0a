import katex from "katex";
import "katex/dist/katex.css";

/** Draws a formula; one that can't be read shows its source, marked as an error. */
export function drawFormula(text: string, element: HTMLElement, display: boolean): void {
  try {
    katex.render(text, element, {
      displayMode: display,
      throwOnError: false,
      strict: "ignore",
      errorColor: "var(--error)",
    });
  } catch {
    element.textContent = text;
    element.style.color = "var(--error)";
  }
}
