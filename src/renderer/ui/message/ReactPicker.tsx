import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { IconButton } from "../kit/Button.tsx";
import { useFocusBack, useLayer } from "../kit/layers.ts";
import type { Point } from "../kit/Menu.tsx";
import { needed } from "../kit/needed.tsx";
import { usePage } from "../kit/page.ts";
import { EmojiCell } from "./EmojiCell.tsx";
import styles from "./ReactPicker.module.css";

const EmojiCatalog = needed(async () => (await import("./EmojiCatalog.tsx")).EmojiCatalog);

interface ReactPickerProps {
  /** The corner at which the picker opens, in window coordinates. */
  at: Point;
  /** Opens above that point. */
  up?: boolean;
  /** The five were at hand already. */
  whole?: boolean;
  /** The emojis that show as chosen. */
  marked: readonly string[];
  onPick(emoji: string): void;
  /** Runs after a pick too. */
  onClose(): void;
}

const wholeHeight = 340;

/** Five emojis at hand, and all of them one press further. */
export function ReactPicker({ at, up = false, whole = false, marked, onPick, onClose }: ReactPickerProps) {
  const favorites = usePage().emojis;
  const [all, setAll] = useState(whole);
  const [bar] = useState(favorites.bar);
  const box = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  const takes = useLayer("question");
  useFocusBack();
  useLayoutEffect(() => box.current!.focus({ preventScroll: true }), []);

  useEffect(() => {
    const key = (event: KeyboardEvent) => {
      if (event.key === "Escape" && takes({ reason: "escape-key", event })) {
        event.preventDefault();
        close.current();
      }
    };
    const press = (event: PointerEvent) => {
      const outside = !box.current?.contains(event.target as Node);
      if (outside && takes({ reason: "outside-press", event })) close.current();
    };
    addEventListener("keydown", key);
    // Not for the press that has just opened the picker.
    const timer = setTimeout(() => addEventListener("pointerdown", press));
    return () => {
      clearTimeout(timer);
      removeEventListener("keydown", key);
      removeEventListener("pointerdown", press);
    };
  }, [takes]);

  const pick = (emoji: string) => {
    onPick(emoji);
    onClose();
  };
  const width = all ? 300 : 47 + 35 * bar.length;
  const height = all ? wholeHeight : 0;
  const left = Math.max(8, Math.min(at.x, innerWidth - width - 8));
  // The whole of them may need more room than there is on that side.
  const away = Math.max(8, Math.min(up ? innerHeight - at.y : at.y, innerHeight - height - 8));
  return createPortal(
    <div
      ref={box}
      className={styles.picker}
      role="dialog"
      aria-label="选一个表情"
      tabIndex={-1}
      style={{ width, left, [up ? "bottom" : "top"]: away }}
    >
      {all ? (
        <EmojiCatalog marked={marked} onPick={pick} />
      ) : (
        <div className={styles.bar}>
          {bar.map((emoji) => (
            <EmojiCell key={emoji} emoji={emoji} marked={marked} onPick={pick} />
          ))}
          <IconButton name="smilePlus" label="更多表情" size={34} side="top" onClick={() => setAll(true)} />
        </div>
      )}
    </div>,
    document.body,
  );
}
