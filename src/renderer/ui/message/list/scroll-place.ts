import { within } from "./sight.ts";

/** A row, and how far below the list's upper edge it stands. */
export interface Anchor {
  key: string;
  top: number;
}

export interface KeptPlace {
  /** The reader is at the end, and stays there whatever comes. */
  readonly following: boolean;
  /** The line that the reader is at; nothing while they follow the end. */
  readonly reads: Anchor | undefined;
  /** Follows the end from now on. */
  follow(smooth?: boolean): void;
  /** How far the list is to move until the line stands there. */
  distance(anchor: Anchor): number;
  /** Leads away from where the reader is, and stays there: straight to a line, or gliding along the last stretch. */
  go(anchor: Anchor, smooth?: boolean): void;
  /** Moves on by a screenful, down or up, as the reader's keys say. */
  turn(down: boolean): void;
  end(): void;
}

interface PlaceOptions {
  /** Where the reader is at first; without it at the end. */
  start?: Anchor;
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
 * Keeps the reader's place: the end, or else a line. Whoever comes near the end, by whatever way, is at the end, and only
 * moving up leads away from it. What grows above a line is the browser's to even out, except at the very top.
 */
export function keepPlace(
  scroller: HTMLElement,
  book: HTMLElement,
  { start, onLook, onFollow, onTop }: PlaceOptions,
): KeptPlace {
  let following = true;
  let reads: Anchor | undefined;
  /** How far the list was scrolled when `reads` was found. */
  let kept = 0;
  /** How far it could be scrolled when the reader was last near its end; without limit once they have left that. */
  let end = 0;
  /** On the way to the end or to a line; tells whether the list is there, or else goes on. */
  let gliding: (() => boolean) | undefined;
  /** Where the last turned page ends; the list may still be on its way there. */
  let turned: Anchor | undefined;
  /** The reader has just moved the list up, or is doing so: nothing pulls it down meanwhile. */
  let hand: ReturnType<typeof setTimeout> | undefined;
  /** Something has come at the end meanwhile. */
  let grown = false;
  /** As of the last layout, as is the list's place in the window. */
  let [height, room] = [0, 0];
  let box = scroller.getBoundingClientRect();

  const set = (next: boolean) => {
    if (next) reads = undefined;
    else end = Number.POSITIVE_INFINITY;
    if (next === following) return;
    following = next;
    onFollow(next);
  };

  const lowest = () => scroller.scrollHeight - scroller.clientHeight;

  const decide = () => {
    const top = scroller.scrollTop;
    if (lowest() - top < nearEnd) end = lowest();
    // What has come since did not lead the reader away.
    set(end - top < nearEnd);
  };

  const pull = () => {
    gliding = undefined;
    grown = false;
    scroller.scrollTop = scroller.scrollHeight;
    end = lowest();
  };

  const find = (): Anchor | undefined => {
    const { top, bottom } = scroller.getBoundingClientRect();
    const firstIn = (part: HTMLElement): Anchor | undefined => {
      const key = part.dataset.row;
      if (key !== undefined) return { key, top: part.getBoundingClientRect().top - top };
      for (const inner of within(part, top + 1, bottom)) {
        const line = firstIn(inner);
        if (line) return line;
      }
      return undefined;
    };
    return firstIn(book);
  };

  const see = () => {
    kept = scroller.scrollTop;
    reads = following ? undefined : find();
  };

  const distance = ({ key, top }: Anchor): number => {
    const line = book.querySelector(`[data-row="${CSS.escape(key)}"]`);
    return line ? line.getBoundingClientRect().top - scroller.getBoundingClientRect().top - top : 0;
  };

  const restore = (anchor: Anchor) => {
    const moved = distance(anchor);
    if (Math.abs(moved) >= 1) scroller.scrollTop += moved;
  };

  const measure = () => {
    // Out of sight it has no place that could be kept.
    if (scroller.clientHeight === 0) return;
    const { top, width } = box;
    box = scroller.getBoundingClientRect();
    height = scroller.scrollHeight;
    room = scroller.clientHeight;
    if (following) {
      if (hand === undefined) pull();
      else grown = true;
    } else if (!gliding) {
      // The browser evens out nothing there, nor when the list itself gets another width or place.
      const uneven = scroller.scrollTop === 0 || box.top !== top || box.width !== width;
      if (reads && uneven) restore({ key: reads.key, top: reads.top + top - box.top });
      see();
      decide();
    }
  };

  const letGo = () => {
    hand = undefined;
    if (following && grown) pull();
  };

  const scrolled = () => {
    const changes = scroller.scrollHeight !== height || scroller.clientHeight !== room;
    onLook();
    if (!gliding) {
      decide();
      const moved = kept - scroller.scrollTop;
      // `measure` is yet to even out what has come, for which it needs the line that stood there before.
      if (changes && reads && Math.abs(moved) < room) {
        reads = { key: reads.key, top: reads.top + moved };
        kept -= moved;
      } else see();
    }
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

  /** Moves to where `target` says by then: what is drawn on the way takes another room than was thought. */
  const glide = (target: () => number) => {
    gliding = () => {
      const top = Math.max(0, Math.min(target(), lowest()));
      const arrived = Math.abs(top - scroller.scrollTop) < 2;
      if (!arrived) scroller.scrollTo({ top, behavior: "smooth" });
      return arrived;
    };
    halted();
  };

  const halted = () => {
    if (gliding?.()) {
      gliding = undefined;
      decide();
      see();
    }
    if (turned && Math.abs(distance(turned)) < 2) turned = undefined;
  };

  const letHandGo = () => {
    clearTimeout(hand);
    hand = undefined;
  };

  if (start) {
    set(false);
    reads = start;
    restore(start);
  }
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
    get reads() {
      return reads;
    },
    follow(smooth = false) {
      letHandGo();
      set(true);
      if (!smooth) return pull();
      scroller.scrollTop = Math.max(scroller.scrollTop, lowest() - scroller.clientHeight);
      glide(lowest);
    },
    distance,
    go(anchor, smooth = false) {
      letHandGo();
      gliding = undefined;
      set(false);
      reads = anchor;
      const from = scroller.scrollTop;
      // What is in view there is drawn by now, and takes the room that it needs.
      for (let time = 0; time < 2; time++) {
        scroller.scrollTop += distance(anchor);
        onLook();
      }
      restore(anchor);
      if (!smooth) return decide();
      const to = scroller.scrollTop;
      scroller.scrollTop = Math.min(Math.max(from, to - room), to + room);
      onLook();
      glide(() => scroller.scrollTop + distance(anchor));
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
      const line = find();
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
