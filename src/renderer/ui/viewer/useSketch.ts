/*
 * Turns presses on a picture into marks and hands them to the caller through `change`. A press
 * lives in one ref from pointer down to pointer up, and moves update a `live` preview mark in
 * state. On release the press becomes a pin if it never travelled, a stroke if it was drawn with
 * the pen, and otherwise a region. Spots are stored as fractions of the picture, while thresholds
 * are checked in screen pixels.
 */
import { type PointerEvent, useRef, useState } from "react";
import { clamp01, type Mark, nextHue, rectBetween, type Spot } from "./marks.ts";
import { addMark, closeNote, type Markup } from "./markup.ts";

/** A press in progress. */
interface Sketch {
  pointer: number;
  /** Where it began, in window pixels and on the picture. */
  from: Spot;
  start: Spot;
  trail: Spot[];
  pencil: boolean;
  dragging: boolean;
}

/** All in pixels on the screen: what makes a press a drag, a step of the pen, and a region. */
const drags = 5;
const steps = 1.5;
const smallest = 12;

/**
 * Counts for the whole module, so two users of the hook never produce the same id.
 */
let markSerial = 0;

/** Makes marks of presses on the picture: a pin, a region, or a stroke of the pen. */
export function useSketch(markup: Markup, change: (next: (markup: Markup) => Markup) => void) {
  const sketch = useRef<Sketch | undefined>(undefined);
  const [live, setLive] = useState<Mark>();
  const { marks } = markup;

  // A press 150 pixels into a picture 600 wide gives x = 0.25. Clamping holds a captured pointer
  // that leaves the picture at its edge.
  const place = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    const spot = { x: clamp01((clientX - left) / width), y: clamp01((clientY - top) / height) };
    return { spot, width, height };
  };
  // Events of a second finger find no sketch here and are ignored by move and up.
  const current = ({ pointerId }: PointerEvent) =>
    sketch.current?.pointer === pointerId ? sketch.current : undefined;
  const end = () => {
    sketch.current = undefined;
    setLive(undefined);
  };

  // The trail is copied because moves go on pushing to the same array.
  const strokeOf = (id: string, { trail }: Sketch): Mark => ({
    id,
    kind: "stroke",
    hue: nextHue(marks, true),
    note: "",
    points: [...trail],
  });
  const regionOf = (id: string, { start }: Sketch, spot: Spot): Mark => ({
    id,
    kind: "region",
    hue: nextHue(marks, false),
    note: "",
    rect: rectBetween(start, spot),
  });

  const on = {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      // With a note open the press only closes it. No sketch is stored, so the move and release
      // that follow do nothing.
      if (markup.open) return change((now) => closeNote(now));
      const { spot } = place(event);
      sketch.current = {
        pointer: event.pointerId,
        from: { x: event.clientX, y: event.clientY },
        start: spot,
        trail: [spot],
        pencil: markup.pen || event.shiftKey || event.altKey,
        dragging: false,
      };
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove(event: PointerEvent) {
      const drawn = current(event);
      if (!drawn) return;
      const { from, trail } = drawn;
      // Once true it stays true: coming back to the starting point does not turn a drag into a
      // pin.
      drawn.dragging ||= Math.hypot(event.clientX - from.x, event.clientY - from.y) >= drags;
      if (!drawn.dragging) return;
      const { spot, width, height } = place(event);
      if (!drawn.pencil) return setLive(regionOf("live", drawn, spot));
      const last = trail.at(-1)!;
      // The fractions are scaled back to pixels, so the spacing of points does not depend on the
      // picture's size.
      if (Math.hypot((spot.x - last.x) * width, (spot.y - last.y) * height) < steps) return;
      trail.push(spot);
      setLive(strokeOf("live", drawn));
    },
    onPointerUp(event: PointerEvent) {
      const drawn = current(event);
      if (!drawn) return;
      // Clears the ref and the preview first; `drawn` still holds the press for the code below.
      end();
      const id = `m${++markSerial}`;
      const { start, trail, pencil, dragging } = drawn;
      if (!dragging) {
        const pin: Mark = { id, kind: "pin", hue: nextHue(marks, false), note: "", at: start };
        change((now) => addMark(now, pin, true));
      } else if (pencil) {
        // A drag outwards from the edge is clamped to a single spot, which makes no stroke.
        if (trail.length > 1) change((now) => addMark(now, strokeOf(id, drawn), false));
      } else {
        const { spot, width, height } = place(event);
        const { rect } = regionOf(id, drawn, spot) as Extract<Mark, { kind: "region" }>;
        // Both sides must reach the minimum: 0.01 of a picture 800 wide is 8 pixels, so that
        // region is dropped.
        if (rect.width * width >= smallest && rect.height * height >= smallest)
          change((now) => addMark(now, regionOf(id, drawn, spot), true));
      }
    },
    onPointerCancel: end,
    onClick() {},
  };
  return { live, on };
}
