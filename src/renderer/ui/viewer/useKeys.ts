/*
 * Listens for keys on the window in the capture phase, ahead of handlers further down. Escape goes
 * through the layer check and then undoes one level of state; other keys act only while no field
 * has the focus. A key that did something is stopped there, and the rest pass on untouched.
 */
import { type RefObject, useEffect, useRef } from "react";
import { composing } from "../kit/keyboard.ts";
import { useLayer } from "../kit/layers.ts";
import { closeNote, type Markup, undo } from "./markup.ts";
import type { View } from "./useView.ts";

const keyZoom = 1.4;
const panStep = 40;

/**
 * How far the picture moves, not the view: the left arrow shifts it to the right, uncovering its
 * left side.
 */
const arrows: Readonly<Record<string, [x: number, y: number]>> = {
  ArrowLeft: [panStep, 0],
  ArrowRight: [-panStep, 0],
  ArrowUp: [0, panStep],
  ArrowDown: [0, -panStep],
};

interface Keys {
  view: View;
  several: boolean;
  /** The video's own way to play and pause. */
  toggle: RefObject<(() => void) | null>;
  marked: Markup;
  change(next: (markup: Markup) => Markup): void;
  toggleMarking(): void;
  onStep(step: 1 | -1): void;
  onClose(): void;
}

/** The viewer's keys, wherever the focus is below it; what lies above it has its own. */
export function useKeys(root: RefObject<HTMLElement | null>, keys: Keys): void {
  // Renewed on each render, so the listener sees current values without being added again each
  // time.
  const latest = useRef(keys);
  latest.current = keys;
  const takes = useLayer("file");
  useEffect(() => {
    /** Escape leads one step back. */
    const back = (field: HTMLElement | null) => {
      const { marked, change, toggleMarking, onClose } = latest.current;
      // A field in its own dialog within the viewer drops its edit; one directly in the viewer
      // only gives up the focus, so that the next Escape goes further.
      if (field?.closest("[role=dialog]") !== root.current && field) change((now) => closeNote(now, true));
      else if (field) root.current?.focus({ preventScroll: true });
      else if (marked.open) change((now) => closeNote(now));
      else if (marked.marking) toggleMarking();
      else onClose();
    };

    /** True for a key that did something. */
    const press = ({ key, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent): boolean => {
      const { view, several, toggle, marked, change, onStep } = latest.current;
      if (metaKey || ctrlKey) {
        // Outside markup mode, and for redo, the key keeps its usual effect.
        if (key.toLowerCase() !== "z" || shiftKey || !marked.marking) return false;
        change(undo);
        return true;
      }
      if (altKey) return false;
      const arrow = arrows[key];
      if (key === " " && toggle.current) toggle.current();
      else if (view.active && (key === "+" || key === "=")) view.zoomCenter(keyZoom);
      else if (view.active && (key === "-" || key === "_")) view.zoomCenter(1 / keyZoom);
      else if (view.active && key === "0") view.reset();
      else if (arrow && view.state.scale > 1) view.pan(...arrow, "animated");
      else if (arrow?.[0] && several) onStep(arrow[0] < 0 ? 1 : -1);
      else return false;
      return true;
    };

    const hear = (event: KeyboardEvent) => {
      if (composing(event) || document.querySelector("[role=menu]")) return;
      const focused = document.activeElement;
      const layer = focused?.closest("[role=dialog], [role=alertdialog]");
      // A dialog that has the focus outside the viewer keeps its keys.
      if (layer && !root.current?.contains(layer)) return;
      const field =
        focused instanceof HTMLElement &&
        focused.matches("input, textarea, select, [contenteditable=true], [data-waiting] *")
          ? focused
          : null;
      if (event.key === "Escape") {
        if (!takes({ reason: "escape-key", event })) return;
        back(field);
      } else if (field || !press(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    addEventListener("keydown", hear, true);
    return () => removeEventListener("keydown", hear, true);
  }, [root, takes]);
}
