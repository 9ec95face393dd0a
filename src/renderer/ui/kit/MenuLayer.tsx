/*
 * Shows a menu at a point in the window, open for as long as it is mounted. Each wish to close
 * goes through `dismiss`, which asks the layer first and then tells the owner by `onClose`; the
 * owner has to stop drawing it. A chosen row skips `dismiss`: it calls `onClose` itself and then
 * runs its action. `Rows` draws itself again for submenus and hands the same `onClose` down, so a
 * choice at any depth closes the whole menu.
 */
import { Menu } from "@base-ui/react/menu";
import { type KeyboardEvent, useMemo, useState } from "react";
import { flushSync } from "react-dom";
import { Icon } from "./Icon.tsx";
import { useFocusBack, useLayer } from "./layers.ts";
import { leaving } from "./leave.ts";
import styles from "./Menu.module.css";
import type { Point, PopMenuProps } from "./Menu.tsx";

const fade = leaving(150);

/**
 * An anchor without an element: the rectangle has no width or height. With room below, a menu at
 * (100, 200) starts at x 100 and, with the offset of 4, at y 204.
 */
const point = ({ x, y }: Point) => ({ getBoundingClientRect: () => new DOMRect(x, y) });

/** There is nowhere to go from a menu by Tab. */
const stay = (event: KeyboardEvent) => {
  if (event.key === "Tab") event.preventDefault();
};

/**
 * Without room below or above its point a menu stands beside it, as high as it needs to be. A thumb's rows are high,
 * and a phone is low: there it lies over its point rather than hide its last rows.
 */
const beside = { fallbackAxisSide: "end" } as const;
const overPoint = { side: "shift", align: "shift" } as const;

/** The press that closes a menu on its own button is over with that: its click would open the menu again. */
function swallowClick(): void {
  // One signal removes both listeners, whichever of them fires first.
  const over = new AbortController();
  const swallow = (event: Event) => {
    event.stopImmediatePropagation();
    over.abort();
  };
  // Capturing on the window comes before the handlers further in, so the button never hears this
  // click.
  addEventListener("click", swallow, { capture: true, signal: over.signal });
  // A press may end without a click. The next press then lifts the trap, or it would swallow a
  // click that has nothing to do with the menu.
  addEventListener("pointerdown", () => over.abort(), { capture: true, signal: over.signal });
}

export function MenuLayer({
  at,
  items,
  onClose,
  side = "bottom",
  align = "start",
  blocked = 0,
  head,
  label,
}: PopMenuProps) {
  const { x, y } = at;
  const [touch] = useState(() => matchMedia("(pointer: coarse)").matches);
  // Depends on the two numbers, not on `at`: a new object with the same point keeps the anchor.
  const anchor = useMemo(() => point({ x, y }), [x, y]);
  const takes = useLayer("question");
  useFocusBack();
  // Read at the first render, while the focus is still where it was before the menu's elements
  // exist.
  const [opener] = useState(() => document.activeElement?.closest("[aria-haspopup=menu]"));
  const dismiss = (wanted: boolean, details: Menu.Root.ChangeEventDetails) => {
    if (wanted) return;
    // Cancelling keeps the menu open, and `onClose` doesn't run.
    if (!takes(details)) return details.cancel();
    const { reason, event } = details;
    if (reason === "outside-press" && opener?.contains(event.target as Node)) swallowClick();
    onClose();
  };
  return (
    <Menu.Root open onOpenChange={dismiss} modal={false}>
      <Menu.Portal>
        <Menu.Positioner
          className={styles.place}
          ref={fade}
          anchor={anchor}
          positionMethod="fixed"
          side={side}
          align={align}
          sideOffset={4}
          collisionAvoidance={touch ? overPoint : beside}
          collisionPadding={{ top: 8, right: 8 + blocked, bottom: 8, left: 8 }}
        >
          <Menu.Popup className={styles.menu} aria-label={label} finalFocus={false} onKeyDown={stay}>
            {head}
            <Rows items={items} onClose={onClose} />
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}

function Rows({ items, onClose }: Pick<PopMenuProps, "items" | "onClose">) {
  return items.map((item, index) => {
    if (item === "divider") return <Menu.Separator key={index} className={styles.divider} />;
    const { icon, label, run, danger, disabled, hint, items: inner } = item;
    const drawing = icon && <Icon name={icon} size={15} stroke={1.25} />;
    // A row with inner items only opens them: its `run`, `hint` and `danger` go unread.
    if (inner) {
      return (
        <Menu.SubmenuRoot key={index} disabled={disabled}>
          <Menu.SubmenuTrigger className={styles.row}>
            {drawing}
            <span className={styles.label}>{label}</span>
            <Icon name="chevron" size={13} />
          </Menu.SubmenuTrigger>
          <Menu.Portal>
            <Menu.Positioner
              className={styles.inner}
              positionMethod="fixed"
              sideOffset={4}
              alignOffset={-5}
              collisionPadding={8}
            >
              <Menu.Popup className={styles.menu}>
                <Rows items={inner} onClose={onClose} />
              </Menu.Popup>
            </Menu.Positioner>
          </Menu.Portal>
        </Menu.SubmenuRoot>
      );
    }
    return (
      <Menu.Item
        key={index}
        className={styles.row}
        data-danger={danger || undefined}
        disabled={disabled}
        closeOnClick={false}
        onClick={() => {
          // `flushSync` applies the owner's state changes before the action starts, so that finds
          // the page without the menu. `closeOnClick` is off because this call already does the
          // closing.
          flushSync(onClose);
          run?.();
        }}
      >
        {drawing}
        <span className={styles.label}>{label}</span>
        {hint && <span className={styles.hint}>{hint}</span>}
      </Menu.Item>
    );
  });
}
