/** What is put on the clipboard: for programs that take only text, and for the others. */
interface Copy {
  text: string;
  html: string;
}

/** What other programs know of the page's elements, and of their attributes. */
const known =
  /^(?:p|h[1-6]|blockquote|pre|ul|ol|li|table|thead|tbody|t[rdh]|strong|em|del|code|sup|hr|br|a|img)$/;
const attributes = ["data-number", "align", "href", "src", "alt"];
const empty = /^(?:hr|br|img|t[dh])$/;
const blocks = /^<(?:div|p|h\d|blockquote|pre|ul|ol|table)\b/;
/** Between blank lines, unless in a list. */
const spaced = "p, h1, h2, h3, h4, h5, h6, blockquote, pre, ul, ol, table, hr, [data-seg]";

export const escaped = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");

const inLines = (text: string): string => escaped(text).replaceAll("\n", "<br>");

function markupOf(element: HTMLElement, inside: string, inline: boolean): string {
  const name = element.localName;
  if (!known.test(name)) return inline || !inside || blocks.test(inside) ? inside : `<div>${inside}</div>`;
  if (!inside && !empty.test(name)) return "";
  // A picture that only this page can show, or that says nothing.
  if (element instanceof HTMLImageElement && (!element.alt || /^(?:blob|halvex)/.test(element.src)))
    return "";
  const given = attributes.filter((one) => element.hasAttribute(one));
  const told = given.map((one) => {
    const as = one === "data-number" ? "value" : one;
    return `${as}="${escaped(element.getAttribute(one)!)}"`;
  });
  const start = [name, ...told].join(" ");
  return /^(?:hr|br|img)$/.test(name) ? `<${start}>` : `<${start}>${inside}</${name}>`;
}

/** What begins a line inside an element: blocks and breaks, breaks alone as in code, or nothing as in a cell. */
type Lines = "all" | "own" | "none";

/**
 * A part of the page as a person reads it, without the page's looks. An element with `data-copy` stands for what that
 * says, and an item with `data-task` begins with that.
 */
export function copyOf(range: Range): Copy {
  let text = "";
  /** Line breaks before the next words. */
  let breaks = 0;
  let indent = "";
  /** What the next words begin their line with in place of the indent. */
  let mark: string | undefined;

  function write(written: string, lines: Lines): void {
    if (written === "") return;
    const words = lines === "none" ? written.replaceAll("\n", " ") : written;
    if (text === "") text = mark ?? "";
    else if (breaks > 0) text += "\n".repeat(breaks) + (mark ?? indent);
    text += words.replaceAll("\n", `\n${indent}`);
    breaks = 0;
    mark = undefined;
  }

  /** Writes what is in the range of a node, and answers it as markup. */
  function take(node: Node, lines: Lines): string {
    if (!range.intersectsNode(node)) {
      // An item of which the beginning is left out has no mark.
      if (node.textContent) mark = undefined;
      return "";
    }
    if (node instanceof HTMLElement) return takeElement(node, lines);
    if (!(node instanceof Text)) return "";
    const from = node === range.startContainer ? range.startOffset : 0;
    if (from > 0) mark = undefined;
    const words = node.data.slice(from, node === range.endContainer ? range.endOffset : undefined);
    write(words, lines);
    return lines === "own" ? escaped(words) : inLines(words);
  }

  function takeElement(element: HTMLElement, lines: Lines): string {
    if (element.ariaHidden === "true") return "";
    const { display, userSelect } = getComputedStyle(element);
    if (display === "none" || userSelect === "none") return "";
    const name = element.localName;
    const cell = display === "table-cell";
    const inline = lines !== "all" || cell || /^(?:inline|contents)/.test(display);
    const space = inline ? 0 : element.matches(spaced) && !element.parentElement?.closest("li") ? 2 : 1;
    const before = element.previousElementSibling;
    const outer = indent;

    breaks = Math.max(breaks, space);
    if (cell && before && range.intersectsNode(before)) write("\t", "all");
    if (name === "br") write("\n", lines);
    if (name === "li") {
      const { task, number } = element.dataset;
      mark = `${outer}${task ?? (number ? `${number}.` : "•")} `;
      indent += "  ";
    }
    const { copy, task } = element.dataset;
    if (copy) write(copy, lines);
    const inside = copy ? inLines(copy) : takeAll(element, name === "pre" ? "own" : cell ? "none" : lines);
    indent = outer;
    breaks = Math.max(breaks, space);
    return markupOf(element, task ? inside.replace(/^(?:<\w[^>]*>)*/, `$&${task} `) : inside, inline);
  }

  const takeAll = (element: Element, lines: Lines): string =>
    Array.from(element.childNodes, (node) => take(node, lines)).join("");

  const { commonAncestorContainer: around } = range;
  const element = around instanceof Element ? around : around.parentElement!;
  const whole = wholeAround(range, element);
  const html = whole ? take(whole, "all") : takeAll(element, "all");
  return { text, html };
}

/** What the range inside an element is a part of, where it would lose its meaning without. */
function wholeAround(range: Range, element: Element): Element | null {
  const own = element.closest("[data-copy]");
  if (own && (element.closest(".katex") || String(range) === own.textContent)) return own;
  if (element.matches("ul, ol")) return element;
  if (element.matches("table, thead, tbody, tr")) return element.closest("table");
  return String(range).includes("\n") ? element.closest("pre") : null;
}

/** What is selected by three clicks ends where the next text begins, which is no part of it. */
function tight(range: Range): Range {
  const own = range.cloneRange();
  const { startContainer: start } = own;
  while (own.endOffset === 0 && !own.endContainer.contains(start)) own.setEndBefore(own.endContainer);
  for (;;) {
    const last = own.endContainer.childNodes[own.endOffset - 1];
    if (!last || last === start || !last.contains(start)) return own;
    own.setEnd(last, last.childNodes.length);
  }
}

/** Lets everything that is selected in the page be copied as it reads. */
export function installCopying(): void {
  document.addEventListener("copy", (event) => {
    const selection = getSelection();
    const written =
      event.target instanceof Element && event.target.closest("input, textarea, [contenteditable]");
    if (event.defaultPrevented || written || !selection || selection.isCollapsed) return;
    const { text, html } = copyOf(tight(selection.getRangeAt(0)));
    if (text === "") return;
    event.clipboardData!.setData("text/plain", text);
    event.clipboardData!.setData("text/html", html);
    event.preventDefault();
  });
}
