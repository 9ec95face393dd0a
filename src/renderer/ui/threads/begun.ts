import { useState } from "react";
import { kept } from "../../app/surroundings/kept.ts";
import { thisPage } from "../../app/surroundings/surroundings.ts";
import { thisWindow } from "../../app/surroundings/window.ts";

/** The disk gets what is typed a few times a second, not at each key. */
const keptAfter = 300;

const keyOf = (place: string) => `halvex.begun.${place}`;

/** What the disk is about to get. */
const unkept = new Map<string, string>();

function keep(): void {
  for (const [key, text] of unkept) {
    if (text === "") kept.removeItem(key);
    else kept.setItem(key, text);
  }
  unkept.clear();
}
thisWindow.onVisibility(keep);

/** What the person began to write in a thread, or in one under a message; it is there when they come back. */
export function useBegun(place: string): [text: string, write: (text: string) => void] {
  const key = keyOf(place);
  const [text, setText] = useState(() => unkept.get(key) ?? kept.getItem(key) ?? "");
  const write = (next: string) => {
    if (unkept.size === 0) thisPage.clock.after(keptAfter, keep);
    unkept.set(key, next);
    // What was sent must not be there again.
    if (next === "") keep();
    setText(next);
  };
  return [text, write];
}

/** Puts the caret where the person stopped. */
export function goOn(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
}
