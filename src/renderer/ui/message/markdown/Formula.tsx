/*
 * Draws a formula into a span that React leaves empty, with code imported when the first formula
 * needs it. Later formulas find `draw` set and are drawn at once, before the browser paints.
 */
import { useLayoutEffect, useRef } from "react";
import { fadeEdges } from "./edges.ts";
import styles from "./Formula.module.css";

type Draw = (text: string, element: HTMLElement, display: boolean) => () => void;

let draw: Draw | undefined;
let loading: Promise<Draw> | undefined;

const load = (): Promise<Draw> => {
  // Formulas that mount while the import is underway share this one promise.
  loading ??= import("./katex.ts").then(({ drawFormula }) => {
    draw = drawFormula;
    return drawFormula;
  });
  return loading;
};

interface FormulaProps {
  /** In TeX. */
  text: string;
  display: boolean;
}

/** A formula; until what draws it is here, and where it is wrong, its source. */
export function Formula({ text, display }: FormulaProps) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const element = place.current!;
    // What `draw` returns becomes the effect's cleanup, run before the next drawing and on
    // unmounting.
    if (draw) return draw(text, element, display);
    element.textContent = text;
    // If the effect has ended before the import arrives, nothing is drawn into the element any
    // more.
    let gone = false;
    let leave = () => {};
    load().then(
      (ready) => {
        if (!gone) leave = ready(text, element, display);
      },
      () => {},
    );
    return () => {
      gone = true;
      leave();
    };
  }, [text, display]);
  const formula = <span ref={place} className={styles.formula} data-copy={`$$${text}$$`} />;
  if (!display) return formula;
  return (
    <span className={styles.scroll} ref={fadeEdges} data-scrolls>
      {formula}
    </span>
  );
}
