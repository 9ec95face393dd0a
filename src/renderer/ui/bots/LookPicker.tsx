import { brandLook, type Color, colorNames, colors, pickable, type Shape } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import styles from "./LookPicker.module.css";

export interface LookPickerProps {
  shape: Shape;
  color: Color;
  /** Offers the brand's own shape, too. */
  brand?: boolean;
  onShape(shape: Shape): void;
  onColor(color: Color): void;
}

/** A Bot's figure and its colour. */
export function LookPicker({ shape, color, brand = false, onShape, onColor }: LookPickerProps) {
  return (
    <div className={styles.picker}>
      <div className={styles.shapes} role="radiogroup" aria-label="样子">
        {(brand ? [brandLook.shape, ...pickable] : pickable).map((one) => (
          <label key={one} className={styles.shape} aria-label={one}>
            <input type="radio" name="shape" checked={one === shape} onChange={() => onShape(one)} />
            <Avatar look={{ shape: one, color }} size={34} />
          </label>
        ))}
      </div>
      <div className={styles.colors} role="radiogroup" aria-label="颜色">
        {colorNames.map((one) => (
          <label key={one} className={styles.color} aria-label={one} style={{ color: colors[one] }}>
            <input type="radio" name="color" checked={one === color} onChange={() => onColor(one)} />
          </label>
        ))}
      </div>
    </div>
  );
}
