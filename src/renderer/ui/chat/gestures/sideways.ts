import { clockOf } from "../../../app/model/time.ts";
import { coasts, replyAt, type Sample, signShare, stretch } from "./pull.ts";

/** In pixels: before a gesture counts as sideways or not, and the furthest that the conversation slides. */
const threshold = 6;
const furthest = 82;
/** A gesture ends when nothing more came for so long. */
const settleMs = 90;
const springMs = 435;
const signMs = 220;

/** Overshoots a little and comes to rest. */
const spring =
  "linear(0, 0.03866 4%, 0.133 8%, 0.2566 12%, 0.3901 15%, 0.5206 19%, 0.6396 23%, 0.7426 27%, 0.8278 31%, 0.8954 35%, 0.9467 38%, 0.9837 42%, 1.009 46%, 1.024 50%, 1.033 54%, 1.036 58%, 1.035 62%, 1.032 65%, 1.028 69%, 1.023 73%, 1.019 77%, 1.014 81%, 1.01 85%, 1.007 88%, 1.004 92%, 1.002 96%, 1.001)";

interface SidewaysParts {
  /** Scrolls the conversation. */
  scroller: HTMLElement;
  /** Over it: holds the times of the messages in view while the person peeks at them. */
  times: HTMLElement;
  /** Over it: stands beside the message that is being pulled. */
  sign: HTMLElement;
  /** A message was pulled far enough. */
  onReply(line: string): void;
}

type Gesture =
  | { kind: "idle"; x: number; y: number }
  /** Left alone until it ends. */
  | { kind: "other" }
  | { kind: "peek"; slide: number }
  | { kind: "pull"; row: HTMLElement; left: number; pull: number; samples: Sample[] };

const idle: Gesture = { kind: "idle", x: 0, y: 0 };

/** Whether something between the target and the list scrolls sideways itself. */
function scrollsItself(target: Element, list: Element): boolean {
  for (let element = target; element !== list && element.parentElement; element = element.parentElement) {
    const wider = element.scrollWidth > element.clientWidth + 1;
    if (wider && /auto|scroll/.test(getComputedStyle(element).overflowX)) return true;
  }
  return false;
}

const still = () => matchMedia("(prefers-reduced-motion: reduce)").matches;

/** Lets fingers that move sideways see when messages came, or pull one along to answer it. */
export function hearSideways({ scroller, times, sign, onReply }: SidewaysParts): () => void {
  const content = scroller.firstElementChild as HTMLElement;
  let gesture = idle;
  let frame = 0;
  let ending: ReturnType<typeof setTimeout> | undefined;
  const returning = new Map<HTMLElement, Animation>();

  /** The list neither scrolls up and down meanwhile, nor changes its width for want of a bar. */
  const hold = (on: boolean) => {
    scroller.style.overflowY = on ? "hidden" : "";
    scroller.style.scrollbarGutter = on ? "stable" : "";
  };

  /** What moves may reach out of the pieces that the list is drawn in. */
  const free = (row: HTMLElement, on: boolean) => {
    for (let box = row.parentElement; box && box !== scroller; box = box.parentElement) {
      box.style.overflowClipMargin = on ? `${furthest}px` : "";
    }
  };

  const showTimes = () => {
    const { top, bottom, right } = scroller.getBoundingClientRect();
    const inView = Array.from(
      scroller.querySelectorAll<HTMLElement>("[data-part]:not([data-far]) [data-at]"),
    );
    times.replaceChildren(
      ...inView.flatMap((row) => {
        const box = row.getBoundingClientRect();
        if (box.bottom < top || box.top > bottom) return [];
        const time = document.createElement("span");
        time.textContent = clockOf(Number(row.dataset.at));
        time.style.top = `${(box.top + box.bottom) / 2 - top}px`;
        time.style.right = `${right - box.right}px`;
        return time;
      }),
    );
  };

  const draw = () => {
    frame = 0;
    if (gesture.kind === "peek") {
      const { slide } = gesture;
      content.style.transform = `translateX(${-slide}px)`;
      times.style.transform = `translateX(${furthest - slide}px)`;
      times.style.opacity = `${slide / furthest}`;
    } else if (gesture.kind === "pull") {
      const moved = stretch(gesture.pull);
      const share = signShare(moved);
      gesture.row.style.transform = `translateX(${moved}px)`;
      sign.style.transform = `translate(${gesture.left + moved}px, -50%) scale(${0.5 + share / 2})`;
      sign.style.opacity = `${share}`;
    }
  };
  const drawSoon = () => {
    frame ||= requestAnimationFrame(draw);
  };

  /** Lets an element spring back to its place, unless it is taken again. */
  const letBack = (element: HTMLElement, from: string, then: () => void) => {
    returning.get(element)?.cancel();
    const back = element.animate([{ transform: from }, { transform: "none" }], {
      duration: still() ? 0 : springMs,
      easing: spring,
    });
    returning.set(element, back);
    back.onfinish = () => {
      if (returning.get(element) !== back) return;
      returning.delete(element);
      then();
    };
  };
  const take = (element: HTMLElement) => {
    returning.get(element)?.cancel();
    returning.delete(element);
  };

  const release = ({ row, pull }: Extract<Gesture, { kind: "pull" }>) => {
    const moved = stretch(pull);
    const { transform, opacity } = sign.style;
    row.style.transform = "";
    sign.style.opacity = "0";
    if (moved === 0) return free(row, false);
    letBack(row, `translateX(${moved}px)`, () => free(row, false));
    const gone = { opacity: 0, transform: transform.replace(/scale\(.*\)/, "scale(0.5)") };
    sign.animate([{ opacity, transform }, gone], { duration: signMs, easing: "cubic-bezier(0.2, 0, 0, 1)" });
    const line = row.dataset.line;
    // The way back begins first.
    if (pull >= replyAt && line) requestAnimationFrame(() => requestAnimationFrame(() => onReply(line)));
  };

  const end = () => {
    const ended = gesture;
    gesture = idle;
    cancelAnimationFrame(frame);
    frame = 0;
    hold(false);
    if (ended.kind === "pull") release(ended);
    if (ended.kind !== "peek") return;
    const { slide } = ended;
    content.style.transform = "";
    times.style.opacity = "0";
    times.animate([{ opacity: slide / furthest }, { opacity: 0 }], still() ? 0 : springMs);
    letBack(content, `translateX(${-slide}px)`, () => times.replaceChildren());
  };

  /** What a gesture that is sideways begins with. */
  const begin = (by: number, event: WheelEvent): Gesture => {
    const target = event.target as Element;
    if (scrollsItself(target, scroller)) return { kind: "other" };
    if (by > 0) {
      take(content);
      showTimes();
      hold(true);
      return { kind: "peek", slide: Math.min(by, furthest) };
    }
    const row = target.closest<HTMLElement>("[data-line]");
    if (!row) return { kind: "other" };
    take(row);
    free(row, true);
    const { top, left } = scroller.getBoundingClientRect();
    const box = row.getBoundingClientRect();
    const part = row.querySelector("[data-seg]")?.getBoundingClientRect() ?? box;
    // A long message may begin and end out of view.
    const middle = (Math.max(box.top, top) + Math.min(box.bottom, top + scroller.clientHeight)) / 2;
    sign.style.top = `${middle - top}px`;
    hold(true);
    return {
      kind: "pull",
      row,
      left: part.left - left - 30,
      pull: -by,
      samples: [{ at: event.timeStamp, by: -by }],
    };
  };

  const onWheel = (event: WheelEvent) => {
    if (event.ctrlKey) return;
    clearTimeout(ending);
    ending = setTimeout(end, settleMs);
    const { deltaX, deltaY, timeStamp } = event;
    if (gesture.kind === "idle") {
      const [x, y] = [gesture.x + deltaX, gesture.y + deltaY];
      if (Math.max(Math.abs(x), Math.abs(y)) < threshold) gesture = { kind: "idle", x, y };
      else gesture = Math.abs(x) > Math.abs(y) ? begin(x, event) : { kind: "other" };
      return drawSoon();
    }
    if (gesture.kind === "other" || Math.abs(deltaX) <= Math.abs(deltaY)) return;
    if (gesture.kind === "peek") {
      gesture.slide = Math.min(furthest, Math.max(0, gesture.slide + deltaX));
      return drawSoon();
    }
    gesture.samples = [...gesture.samples, { at: timeStamp, by: -deltaX }].slice(-4);
    if (!coasts(gesture.samples)) {
      gesture.pull = Math.max(0, gesture.pull - deltaX);
      return drawSoon();
    }
    const coasted = gesture.samples.slice(0, -1).reduce((sum, { by }) => sum + by, 0);
    const pulled = { ...gesture, pull: Math.max(0, gesture.pull - coasted) };
    gesture = { kind: "other" };
    hold(false);
    release(pulled);
  };

  scroller.addEventListener("wheel", onWheel, { passive: true });
  return () => {
    scroller.removeEventListener("wheel", onWheel);
    clearTimeout(ending);
    cancelAnimationFrame(frame);
  };
}
