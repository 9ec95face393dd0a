import { approach } from "./into-view.ts";
import { hadJustCome } from "./unasked.ts";

const controls = "button, a, input, label, [role=switch], [role=option], [role^=menuitem], [role=tab]";

/** What Enter presses. */
const pressed = "button, a, [type=checkbox], [type=radio]";

interface Met {
  element: Element;
  /** What a control says that it does, and how it stands: a button that sends may stop in the next moment. */
  says?: string;
}

function metBy({ target }: Event): Met {
  const under = target as Element;
  const control = under.closest(controls);
  if (!control) return { element: under };
  const element = (control instanceof HTMLLabelElement && control.control) || control;
  const { ariaLabel, textContent, ariaExpanded, ariaChecked, ariaPressed } = element;
  const { checked, value } = element as HTMLInputElement;
  return {
    element,
    says: [ariaLabel ?? textContent, ariaExpanded, ariaChecked, ariaPressed, checked, value].join(),
  };
}

const same = (one: Met, other?: Met) => one.element === other?.element && one.says === other.says;

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Presses so close in time and place are one double click. Not every browser counts the taps of a finger. */
const [soon, near] = [400, 20];

/**
 * Many people double-click where one click is enough, or hold a key for long. What the first press brought must not take
 * the second: the ground beside a new dialog, its button that confirms, or what came in the button's place. Nor is a press
 * meant for this window that a page in a browser has just put under it. A key that presses what lies out of sight leads
 * there first.
 */
export function installClicks(): void {
  let last: Met | undefined;
  let meant = true;
  let before: MouseEvent | undefined;
  let finger = false;
  const again = (event: MouseEvent): boolean => {
    if (event.detail > 1 || !finger || !before) return event.detail > 1;
    const { timeStamp, clientX, clientY } = before;
    return (
      event.timeStamp - timeStamp < soon &&
      Math.hypot(event.clientX - clientX, event.clientY - clientY) < near
    );
  };
  addEventListener(
    "pointerdown",
    ({ pointerType }) => {
      finger = pointerType === "touch";
    },
    true,
  );
  addEventListener(
    "mousedown",
    (event) => {
      const met = metBy(event);
      meant = !hadJustCome(event) && (!again(event) || same(met, last));
      last = met;
      before = event;
      if (!meant) swallow(event);
    },
    true,
  );
  addEventListener(
    "click",
    (event) => {
      // The first press may have changed what is under the second before the button came up.
      const other = event.detail > 1 && !same(metBy(event), last);
      // A click by the keyboard or a script counts no presses.
      if (event.detail > 0 && (other || !meant)) swallow(event);
    },
    true,
  );

  let begun: Met | undefined;
  addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      const met = metBy(event);
      const alone = !event.metaKey && !event.ctrlKey;
      if (hadJustCome(event) && !alone) swallow(event);
      else if (alone && met.element.matches(pressed) && approach(met.element)) {
        begun = undefined;
        swallow(event);
      } else if (!event.repeat) begun = met;
      else if (!same(met, begun)) swallow(event);
    },
    true,
  );
}
