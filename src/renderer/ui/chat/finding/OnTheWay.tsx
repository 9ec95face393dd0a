import { useEffect } from "react";
import { Button } from "../../kit/Button.tsx";
import { hearEscape } from "../../kit/keyboard.ts";
import { Walker } from "../../kit/Walker.tsx";
import { useView, useViewState } from "../view.ts";
import styles from "./OnTheWay.module.css";

/** Says where a jump through earlier pages leads, until it is there or the person has enough of it. */
export function OnTheWay() {
  const view = useView();
  const journey = useViewState("journey");
  useEffect(() => () => view.get().journey?.leave(), [view]);
  useEffect(() => {
    if (!journey) return;
    return hearEscape((event) => {
      event.preventDefault();
      journey.leave();
    });
  }, [journey]);
  if (!journey) return null;
  return (
    <div className={styles.note} role="status">
      <Walker size={16} />
      正在翻到{journey.to}…
      <Button size={28} tone="bare" onClick={journey.leave}>
        不找了
      </Button>
    </div>
  );
}
