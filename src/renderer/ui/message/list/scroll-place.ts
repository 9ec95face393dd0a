/** A row, and how far below the list's upper edge it stands. */
export interface Anchor {
  key: string;
  top: number;
}

export interface KeptPlace {
  /** The list follows its end. */
  readonly following: boolean;
  /** Follows the end from now on. */
  follow(smooth?: boolean): void;
  /** Stays where the reader is. */
  stay(): void;
  /** What is in view now. */
  anchor(): Anchor | undefined;
  /** Brings a line back to where it stood. */
  restore(anchor: Anchor): void;
  /** How far the list is to move until the line stands there. */
  distance(anchor: Anchor): number;
  /** Leads away from where the reader is, and stays there: straight to a line, or gliding along the last stretch. */
  go(anchor: Anchor, smooth?: boolean): void;
  /** Moves on by a screenful, down or up, as the reader's keys say. */
  turn(down: boolean): void;
  end(): void;
}

interface PlaceListeners {
  /** The list shows something else, or has another size. */
  onLook(): void;
  /** Whether the list follows its end has changed. */
  onFollow(following: boolean): void;
  /** The reader is near the first line and goes further up. */
  onTop(): void;
}

const nearEnd = 80;
const nearTop = 300;
const handMs = 300;
const upward = new Set(["ArrowUp", "PageUp", "Home"]);

/**
 * Keeps the reader's place: at the end while they follow it, else at what they read. What grows above that line is
 * the browser's to even out; it fails only at the very top, which `anchor` and `restore` are for.
 */
export function keepPlace(
  scroller: HTMLElement,
  book: HTMLElement,
  { onLook, onFollow, onTop }: PlaceListeners,
): KeptPlace {
  let following = true;
  /** On the way to the end or to a line; tells whether the list is there. */
  let gliding: (() => boolean) | undefined;
  /** Where the last turned page ends; the list may still be on its way there. */
  let turned: Anchor | undefined;
  /** The reader has just moved the list up, or is doing so: nothing pulls it down meanwhile. */
  let hand: ReturnType<typeof setTimeout> | undefined;
  /** As of the last layout. Sizes that differ are those of a page in change, and tell nothing of the reader. */
  let [height, room] = [0, 0];
  /** Where the list stood in the window then, and how far it was scrolled. */
  let box = scroller.getBoundingClientRect();
  let kept = 0;
  /** What the reader sees, while the list stands still. */
  let reads: Anchor | undefined;

  const set = (next: boolean) => {
    if (next === following) return;
    following = next;
    onFollow(next);
  };

  const near = () => height - scroller.scrollTop - room < nearEnd;

  const decide = () => {
    if (!near() || hand === undefined) set(near());
  };

  const anchor = (): Anchor | undefined => {
    const edge = scroller.getBoundingClientRect().top;
    const below = (element: Element) => element.getBoundingClientRect().bottom > edge;
    const inside = (box: ParentNode | undefined) => Array.from(box?.children ?? []).find(below);
    const section = inside(inside(book));
    const line = Array.from(section?.querySelectorAll<HTMLElement>("[data-row]") ?? []).find(below);
    return line && { key: line.dataset.row!, top: line.getBoundingClientRect().top - edge };
  };

  const distance = ({ key, top }: Anchor): number => {
    const line = book.querySelector(`[data-row="${CSS.escape(key)}"]`);
    return line ? line.getBoundingClientRect().top - scroller.getBoundingClientRect().top - top : 0;
  };

  const restore = (anchor: Anchor) => {
    const moved = distance(anchor);
    if (Math.abs(moved) >= 1) scroller.scrollTop += moved;
  };

  /** The browser evens out nothing when the list itself gets another width or another place in the window. */
  const keep = () => {
    const { top, width } = box;
    box = scroller.getBoundingClientRect();
    if (following || !reads) return;
    if (box.top !== top || box.width !== width) {
      reads = { key: reads.key, top: reads.top + top - box.top };
      restore(reads);
    }
    // Also after the browser has evened out a picture that came: the reader still sees the same.
    kept = scroller.scrollTop;
  };

  const measure = () => {
    const before = height;
    height = scroller.scrollHeight;
    room = scroller.clientHeight;
    keep();
    // What was left of it is all in view: no scrolling will tell.
    if (height < before && height <= room) set(true);
    if (hand !== undefined) decide();
    else if (following) scroller.scrollTop = height;
  };

  /** The list or the page has been given another size, and `measure` is yet to hear of it. */
  const changes = () => scroller.scrollHeight !== height || scroller.clientHeight !== room;

  const letGo = () => {
    const changing = changes();
    hand = changing ? setTimeout(letGo, handMs) : undefined;
    if (!changing) decide();
  };

  const scrolled = () => {
    onLook();
    if (!gliding && !changes()) decide();
    if (scroller.scrollTop !== kept) reads = undefined;
    if (scroller.scrollTop < nearTop) onTop();
  };

  const took = (event: Event) =>
    moves(
      event instanceof WheelEvent
        ? event.deltaY < 0
        : event instanceof KeyboardEvent
          ? upward.has(event.key)
          : event.target === scroller || event.type === "touchmove",
    );

  const moves = (up: boolean) => {
    if (!following) gliding = undefined;
    turned = undefined;
    if (!up) return;
    clearTimeout(hand);
    hand = setTimeout(letGo, handMs);
    gliding = undefined;
    if (scroller.scrollTop < nearTop) onTop();
  };

  const halted = () => {
    // The jump with which a glide begins has an end of its own.
    if (gliding?.()) {
      gliding = undefined;
      decide();
    }
    if (turned && Math.abs(distance(turned)) < 2) turned = undefined;
    if (!changes()) reads = following ? undefined : anchor();
  };

  const observer = new ResizeObserver(measure);
  observer.observe(scroller);
  observer.observe(scroller.firstElementChild!);
  const ending = new AbortController();
  const options = { passive: true, signal: ending.signal };
  scroller.addEventListener("scroll", scrolled, options);
  scroller.addEventListener("scrollend", halted, options);
  for (const name of ["wheel", "touchmove", "pointerdown", "keydown"]) {
    scroller.addEventListener(name, took, options);
  }

  return {
    get following() {
      return following;
    },
    follow(smooth = false) {
      clearTimeout(hand);
      hand = undefined;
      set(true);
      gliding = smooth ? near : undefined;
      if (!smooth) return measure();
      const start = scroller.scrollHeight - 2 * scroller.clientHeight;
      if (scroller.scrollTop < start) scroller.scrollTop = start;
      scroller.scrollTo({ top: scroller.scrollHeight, behavior: "smooth" });
    },
    stay() {
      set(false);
      measure();
    },
    anchor,
    restore,
    distance,
    go(anchor, smooth = false) {
      clearTimeout(hand);
      hand = undefined;
      set(false);
      const from = scroller.scrollTop;
      // What is in view there is drawn by now, and takes the room that it needs.
      for (let time = 0; time < 2; time++) {
        scroller.scrollTop += distance(anchor);
        onLook();
      }
      restore(anchor);
      if (!smooth) return;
      const to = scroller.scrollTop;
      // The first and the last lines may not get as far.
      const there = { key: anchor.key, top: anchor.top + distance(anchor) };
      scroller.scrollTop = Math.min(Math.max(from, to - room), to + room);
      onLook();
      // What is drawn on the way takes another room than was thought, and the list halts before the line, or behind it.
      gliding = () => {
        const left = distance(there);
        const arrived = Math.abs(left) < 2;
        if (!arrived) scroller.scrollBy({ top: left, behavior: "smooth" });
        return arrived;
      };
      if (gliding()) halted();
    },
    turn(down) {
      const from = turned;
      moves(!down);
      // A key that is held comes faster than the list moves.
      if (from) {
        restore(from);
        onLook();
      }
      const by = (down ? 0.9 : -0.9) * room;
      const line = anchor();
      turned = line && { key: line.key, top: line.top - by };
      scroller.scrollBy({ top: by, behavior: "smooth" });
    },
    end() {
      clearTimeout(hand);
      observer.disconnect();
      ending.abort();
    },
  };
}
