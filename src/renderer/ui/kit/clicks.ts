const controls = "button, a, input, label, [role=switch], [role=option], [role^=menuitem], [role=tab]";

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
  const { checked } = element as HTMLInputElement;
  return {
    element,
    says: [ariaLabel ?? textContent, ariaExpanded, ariaChecked, ariaPressed, checked].join(),
  };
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
  let last: Met | undefined;
  let meant = true;
  addEventListener(
    "mousedown",
    (event) => {
      const met = metBy(event);
      meant = event.detail < 2 || same(met, last);
      last = met;
      if (!meant) swallow(event);
    },
    true,
  );
  addEventListener("click", (event) => event.detail > 1 && !meant && swallow(event), true);

  let begun: Met | undefined;
  addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      const met = metBy(event);
      if (!event.repeat) begun = met;
      else if (!same(met, begun)) swallow(event);
    },
    true,
  );
}
