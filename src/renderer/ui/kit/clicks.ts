const controls = "button, a, input, label, [role=option], [role^=menuitem], [role=tab]";

interface Met {
  element: Element;
  /** What it says that it does: a button that sends may stop in the next moment. */
  says: string | null;
}

function metBy({ target }: Event): Met {
  const under = target as Element;
  const control = under.closest(controls);
  const element = (control instanceof HTMLLabelElement && control.control) || control || under;
  return { element, says: control && (element.ariaLabel ?? element.textContent) };
}

/**
 * Many people double-click where one click is enough. Their second click must not hit what the first one brought: the
 * ground beside a new dialog, or what took the button's place.
 */
export function installClicks(): void {
  let last: Met | undefined;
  addEventListener(
    "click",
    (event) => {
      const met = metBy(event);
      const meant = event.detail < 2 || (met.element === last?.element && met.says === last.says);
      last = met;
      if (meant) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
