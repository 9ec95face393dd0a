/*
 * Draws a toggle button for each work area and leaves the choice to the caller; pressing the
 * picked one reports undefined, which clears it.
 */
import styles from "./Onboarding.module.css";
import { type WorkArea, workAreas } from "./steps.ts";

export interface WorkAreasProps {
  /**
   * Compared by identity, so it must be an entry of `workAreas` itself, not a copy.
   */
  picked?: WorkArea;
  onPick(area?: WorkArea): void;
}

/** What the person mainly does. */
export const WorkAreas = ({ picked, onPick }: WorkAreasProps) => (
  <div className={styles.areas}>
    {workAreas.map((area) => (
      <button
        key={area.id}
        type="button"
        aria-pressed={area === picked}
        onClick={() => onPick(area === picked ? undefined : area)}
      >
        {area.label}
      </button>
    ))}
  </div>
);
