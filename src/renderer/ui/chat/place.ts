/** A row, and how far below the list's upper edge it stands. */
export interface Anchor {
  key: string;
  top: number;
}

export interface Place {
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
  end(): void;
}

export interface PlaceListeners {
  /** The list shows something else, or has another size. */
  onLook(): void;
  /** Whether the list follows its end has changed. */
  onFollow(following: boolean): void;
  /** The reader is near the first line and goes further up. */
  onTop(): void;
}

const nearEnd = 80;
const nearTop = 300;
const upward = new Set(["ArrowUp", "PageUp", "Home"]);

/**
 * Keeps the reader's place: at the end while they follow it, else at what they read. What grows above that line is
 * the browser's to even out; it fails only at the very top, which `anchor` and `restore` are for.
 */
export function keepPlace(
  scroller: HTMLElement,
  book: HTMLElement,
  { onLook, onFollow, onTop }: PlaceListeners,
): Place {
  let following = true;
  let gliding = false;
  /** As of the last frame. */
  let [height, room] = [0, 0];

  const set = (next: boolean) => {
    if (next === following) return;
    following = next;
    onFollow(next);
  };

  const measure = () => {
    height = scroller.scrollHeight;
    room = scroller.clientHeight;
    if (following) scroller.scrollTop = height;
  };

  const scrolled = () => {
    onLook();
    const top = scroller.scrollTop;
    // What has grown or shrunk since the last frame did not move the reader away from the end.
    if (!gliding) set(Math.min(height, scroller.scrollHeight) - top - room < nearEnd);
    if (top < nearTop) onTop();
  };

  const took = (event: Event) => {
    gliding = false;
    const up =
      event instanceof WheelEvent ? event.deltaY < 0 : upward.has((event as KeyboardEvent).key ?? "");
    if (up && scroller.scrollTop < nearTop) onTop();
  };

  const observer = new ResizeObserver(measure);
  observer.observe(scroller);
  observer.observe(scroller.firstElementChild!);
  const ending = new AbortController();
  const options = { passive: true, signal: ending.signal };
  scroller.addEventListener("scroll", scrolled, options);
  scroller.addEventListener("scrollend", () => (gliding = false), options);
  for (const name of ["wheel", "pointerdown", "keydown"]) scroller.addEventListener(name, took, options);

  return {
    get following() {
      return following;
    },
    follow(smooth = false) {
      set(true);
      gliding = smooth;
      if (!smooth) return measure();
      const near = scroller.scrollHeight - 2 * scroller.clientHeight;
      if (scroller.scrollTop < near) scroller.scrollTop = near;
      scroller.scrollTo({ top: scroller.scrollHeight, behavior: "smooth" });
    },
    stay() {
      set(false);
      measure();
    },
    anchor() {
      const edge = scroller.getBoundingClientRect().top;
      const below = (element: Element) => element.getBoundingClientRect().bottom > edge;
      const inside = (box: ParentNode | undefined) => Array.from(box?.children ?? []).find(below);
      const section = inside(inside(book));
      const line = Array.from(section?.querySelectorAll<HTMLElement>("[data-row]") ?? []).find(below);
      return line && { key: line.dataset.row!, top: line.getBoundingClientRect().top - edge };
    },
    restore({ key, top }) {
      const line = book.querySelector(`[data-row="${CSS.escape(key)}"]`);
      if (!line) return;
      const moved = line.getBoundingClientRect().top - scroller.getBoundingClientRect().top - top;
      if (Math.abs(moved) >= 1) scroller.scrollTop += moved;
    },
    end() {
      observer.disconnect();
      ending.abort();
    },
  };
}
