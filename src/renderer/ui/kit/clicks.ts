const controls = "button, a, input, label, [role=option], [role^=menuitem], [role=tab]";

interface Met {
  element: Element;
  /** What a control says that it does: a button that sends may stop in the next moment. */
  says?: string | null;
}

function metBy({ target }: Event): Met {
  const under = target as Element;
  const control = under.closest(controls);
  if (!control) return { element: under };
  const element = (control instanceof HTMLLabelElement && control.control) || control;
  return { element, says: element.ariaLabel ?? element.textContent };
}

const same = (one: Met, other?: Met) => one.element === other?.element && one.says === other.says;

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Many people double-click where one click is enough, or hold a key for long. What the first press brought must not take
 * the second: the ground beside a new dialog, its button that confirms, or what came in the button's place.
 */
export function installClicks(): void {
  let clicked: Met | undefined;
  let pressed: Met | undefined;
  addEventListener(
    "click",
    (event) => {
      const met = metBy(event);
      if (event.detail > 1 && !same(met, clicked)) swallow(event);
      clicked = met;
    },
    true,
  );
  // Nor does the second click select the words there.
  addEventListener("mousedown", (event) => {
    if (event.detail > 1 && clicked?.says !== undefined && !same(metBy(event), clicked))
      event.preventDefault();
  });
  addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      const met = metBy(event);
      if (!event.repeat) pressed = met;
      else if (!same(met, pressed)) swallow(event);
    },
    true,
  );
}
