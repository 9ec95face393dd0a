import { useLayoutEffect, useRef, useState } from "react";
import { composing } from "./keyboard.ts";
import { useFocusBack } from "./layers.ts";
import { take } from "./writing.ts";

const fields = "input:not([type=checkbox], [type=radio]), textarea";

/** Writes behind what stands in the field that has the focus, as the person would. */
function writeOn(words: string): void {
  const active = document.activeElement;
  if (!active?.matches(fields)) return;
  const field = active as HTMLInputElement;
  const end = field.value.length;
  field.setRangeText(words, end, end, "end");
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

interface MeanwhileProps {
  /** Escape is for what is coming. */
  onClose?(): void;
}

/** Takes what is typed while a screen is still coming, for the field in which that begins. */
export function Meanwhile(props: MeanwhileProps) {
  // Nobody types before they see a field to tap.
  const [touch] = useState(() => matchMedia("(pointer: coarse)").matches);
  return touch ? null : <Taking {...props} />;
}

function Taking({ onClose }: MeanwhileProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const taking = field.current;
    take(taking);
    return () => {
      const words = taking?.value;
      if (words) queueMicrotask(() => writeOn(words));
    };
  }, []);
  useFocusBack();
  return (
    <input
      ref={field}
      aria-label="正在打开"
      onKeyDown={(event) => {
        if (event.key !== "Escape" || composing(event)) return;
        event.stopPropagation();
        onClose?.();
      }}
      style={{ position: "fixed", top: 0, left: 0, opacity: 0, pointerEvents: "none" }}
    />
  );
}
