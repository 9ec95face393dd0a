import { chipOf, pieceOf } from "./chips.ts";
import { type Caret, type Change, joined, lengthOf, type Pieces, type Row, textOf } from "./rows.ts";

/** The rows of a draft as elements of the page. */
interface Surface {
  readonly rows: readonly Row[];
  apply(change: Change): void;
  /** What an input method has written into a row becomes the row's own; answers the row. */
  adopt(row: number): Row;
  /** Puts the caret back where an input method has written nothing: the browser may have taken the row or its group away. */
  restore(place: Caret): void;
  /** What the page shows, when another program has written into it over the borders of rows; it is then empty. */
  reclaim(): string | undefined;
  placeOf(node: Node, offset: number): Caret;
  /** The selection's two ends, when it lies here. */
  selected(): [Caret, Caret] | undefined;
  /** Draws the rows around the caret, wherever the field is scrolled to. */
  approach(): void;
  /** Puts the caret there, in view; with `from`, selects what stands between. */
  select(place: Caret, from?: Caret): void;
}

/** Rows stand in groups, so that a key costs the same beside ten rows and ten thousand. */
const groupWeight = 50;
const weightOf = (row: Element): number => 1 + (row.textContent?.length ?? 0) / 100;

const isText = (node: Node): node is Text => node.nodeType === Node.TEXT_NODE;

/** The lines of a text that something else has laid out. */
function linesIn(node: Node): string[] {
  const lines: string[] = [];
  let open = false;
  for (const child of node.childNodes) {
    const piece = pieceOf(child);
    const block = child instanceof HTMLDivElement;
    if (block) lines.push(...linesIn(child));
    else if (!open) lines.push("");
    open = !block && child.nodeName !== "BR";
    if (open) lines.push(`${lines.pop()}${piece ? textOf([piece]) : child.textContent}`);
  }
  return lines;
}

/** Writes what differs alone: the browser's own places in the rest of the text stay. */
function rewrite(node: Text, text: string): void {
  const { data } = node;
  const most = Math.min(data.length, text.length);
  let start = 0;
  while (start < most && data[start] === text[start]) start++;
  let end = 0;
  while (end < most - start && data.at(-1 - end) === text.at(-1 - end)) end++;
  if (data !== text) node.replaceData(start, data.length - end - start, text.slice(start, text.length - end));
}

/** Leaves a group as many rows as it should have, and puts the others into groups behind it. */
function part(group: Element): void {
  let last = document.createElement("div");
  const groups = [last];
  let held = 0;
  for (const row of Array.from(group.children)) {
    const weight = weightOf(row);
    held += weight;
    if (held > groupWeight && held > weight) {
      last = document.createElement("div");
      groups.push(last);
      held = weight;
    }
    last.append(row);
  }
  group.replaceWith(...groups);
}

export function createSurface(root: HTMLElement, glyph: Node): Surface {
  // At each of its commits React measures the selection in the focused editable element, row by row.
  Object.defineProperty(root, "contentEditable", { value: "inherit", configurable: true });
  root.replaceChildren();
  let rows: readonly Row[] = [];
  let elements: readonly HTMLElement[] = [];
  /** The groups that are drawn because the caret is near. */
  let near: readonly (Element | null)[] = [];

  function draw(element: HTMLElement, pieces: Pieces): void {
    let node = element.firstChild;
    for (const piece of pieces) {
      if (typeof piece === "string" && node && isText(node)) {
        rewrite(node, piece);
        node = node.nextSibling;
        continue;
      }
      const wanted = typeof piece === "string" ? new Text(piece) : chipOf(piece, glyph);
      if (node === wanted) node = node.nextSibling;
      else element.insertBefore(wanted, node);
    }
    while (node) {
      const next = node.nextSibling;
      node.remove();
      node = next;
    }
    // Without it the caret finds no way to the end of the row.
    if (typeof pieces.at(-1) !== "string") element.append(document.createElement("br"));
  }

  function insert(made: readonly HTMLElement[], after?: HTMLElement): void {
    const group = after?.parentElement ?? root.appendChild(document.createElement("div"));
    const next = after?.nextSibling ?? null;
    for (const element of made) group.insertBefore(element, next);
    if (Array.from(group.children, weightOf).reduce((sum, one) => sum + one) > 2 * groupWeight) part(group);
  }

  function pointOf({ row, at }: Caret): [Node, number] {
    const element = elements[row]!;
    let left = at;
    for (const [index, node] of element.childNodes.entries()) {
      if (isText(node)) {
        if (left <= node.length) return [node, left];
        left -= node.length;
      } else {
        if (left === 0) return [element, index];
        left--;
      }
    }
    return [element, element.childNodes.length];
  }

  function placeOf(node: Node, offset: number): Caret {
    // Between rows, or between groups of them.
    if (node === root || node.parentNode === root) {
      const next = node.childNodes[offset];
      const beside = next ?? node.lastChild!;
      const element = node !== root ? beside : next ? beside.firstChild : beside.lastChild;
      const row = elements.indexOf(element as HTMLElement);
      return { row, at: next ? 0 : lengthOf(rows[row]!.pieces) };
    }
    let element = node;
    let inner: Node | undefined = node.childNodes[offset];
    while (element.parentNode!.parentNode !== root) {
      inner = element;
      element = element.parentNode!;
    }
    let at = isText(node) && inner === node ? offset : 0;
    for (let child = element.firstChild; child && child !== inner; child = child.nextSibling) {
      at += isText(child) ? child.length : pieceOf(child) ? 1 : 0;
    }
    return { row: elements.indexOf(element as HTMLElement), at };
  }

  function selection(): Selection | undefined {
    const found = getSelection();
    const here = found?.rangeCount && root.contains(found.anchorNode) && root.contains(found.focusNode);
    return here ? found : undefined;
  }

  /** As the browser does it for what it writes itself. */
  function reveal(): void {
    const range = selection()?.getRangeAt(0);
    if (!range) return;
    const { startContainer: node, startOffset } = range;
    const beside = node.childNodes[startOffset] ?? node.childNodes[startOffset - 1] ?? node;
    const caret =
      range.getClientRects()[0] ??
      (beside instanceof Element ? beside : beside.parentElement!).getBoundingClientRect();
    const frame = root.getBoundingClientRect();
    root.scrollTop += Math.max(0, caret.bottom - frame.bottom + 4) + Math.min(0, caret.top - frame.top - 4);
  }

  return {
    get rows() {
      return rows;
    },

    apply({ at, before, after }) {
      const stay = elements.slice(at, at + Math.min(before.length, after.length));
      const gone = elements.slice(at + stay.length, at + before.length);
      stay.forEach((element, index) => {
        if (before[index]!.pieces !== after[index]!.pieces) draw(element, after[index]!.pieces);
      });
      const made = after.slice(stay.length).map(({ pieces }) => {
        const element = document.createElement("div");
        draw(element, pieces);
        return element;
      });
      if (made.length > 0) insert(made, stay.at(-1));
      for (const element of gone) {
        const group = element.parentElement!;
        element.remove();
        if (!group.hasChildNodes()) group.remove();
      }
      elements = [...elements.slice(0, at), ...stay, ...made, ...elements.slice(at + before.length)];
      rows = [...rows.slice(0, at), ...after, ...rows.slice(at + before.length)];
    },

    adopt(at) {
      const written = Array.from(
        elements[at]!.childNodes,
        (node) => pieceOf(node) ?? (node.textContent ?? "").replaceAll("\u00a0", " "),
      );
      const row = { ...rows[at]!, pieces: joined(written) };
      rows = rows.with(at, row);
      return row;
    },

    restore(place) {
      const element = elements[place.row]!;
      if (element.parentNode?.parentNode !== root) {
        draw(element, rows[place.row]!.pieces);
        root.replaceChildren();
        insert(elements);
      }
      this.select(place);
    },

    reclaim() {
      const found = Array.from(root.childNodes).flatMap(({ childNodes }) => Array.from(childNodes));
      if (found.length === elements.length && found.every((row, at) => row === elements[at]))
        return undefined;
      const text = linesIn(root).join("\n");
      root.replaceChildren();
      elements = [];
      rows = [];
      return text;
    },

    placeOf,

    selected() {
      const found = selection();
      if (!found) return undefined;
      const { startContainer, startOffset, endContainer, endOffset } = found.getRangeAt(0);
      const start = placeOf(startContainer, startOffset);
      return [start, found.isCollapsed ? start : placeOf(endContainer, endOffset)];
    },

    approach() {
      let group = selection()?.focusNode;
      while (group && group.parentNode !== root) group = group.parentNode;
      if (!(group instanceof Element)) return;
      const now = [group.previousElementSibling, group, group.nextElementSibling];
      if (now.every((one, at) => one === near[at])) return;
      for (const one of near) one?.toggleAttribute("data-near", now.includes(one));
      for (const one of now) one?.toggleAttribute("data-near", true);
      near = now;
    },

    select(place, from = place) {
      getSelection()?.setBaseAndExtent(...pointOf(from), ...pointOf(place));
      if (root.scrollHeight > root.clientHeight) requestAnimationFrame(reveal);
    },
  };
}
