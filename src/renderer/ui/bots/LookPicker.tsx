import { brandLook, type Color, colorNames, colors, pickable, type Shape } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { classes } from "../kit/classes.ts";
import styles from "./LookPicker.module.css";

interface LookPickerProps {
  shape: Shape;
  color: Color;
  /** Offers the brand's own shape, too. */
  brand?: boolean;
  onShape(shape: Shape): void;
  onColor(color: Color): void;
}

const shapeWords: Record<Shape, string> = {
  halvex: "忍者",
  hero: "青蛙",
  robo: "小猫",
  block: "机器人",
  hex: "娃娃",
  drop: "兔子",
  leaf: "小苗",
  arch: "果冻",
  pebble: "小熊",
  capsule: "企鹅",
  mech: "拳手",
  gem: "火箭",
};

const colorWords: Record<Color, string> = {
  coral: "珊瑚红",
  amber: "琥珀黄",
  lime: "青柠绿",
  mint: "薄荷绿",
  sky: "天蓝",
  indigo: "靛蓝",
  violet: "紫色",
  rose: "粉色",
  slate: "石灰色",
  ink: "墨黑",
  snow: "雪白",
};

/** A Bot's figure and its colour. */
export function LookPicker({ shape, color, brand = false, onShape, onColor }: LookPickerProps) {
  return (
    <div className={styles.picker}>
      <div className={styles.shapes} role="radiogroup" aria-label="样子">
        {(brand ? [brandLook.shape, ...pickable] : pickable).map((one) => (
          <label key={one} className={classes("shape", styles.shape)} aria-label={shapeWords[one]}>
            <input type="radio" name="shape" checked={one === shape} onChange={() => onShape(one)} />
            <Avatar look={{ shape: one, color }} size={34} />
          </label>
        ))}
      </div>
      <div className={styles.colors} role="radiogroup" aria-label="颜色">
        {colorNames.map((one) => (
          <label
            key={one}
            className={styles.color}
            aria-label={colorWords[one]}
            style={{ color: colors[one] }}
          >
            <input type="radio" name="color" checked={one === color} onChange={() => onColor(one)} />
          </label>
        ))}
      </div>
    </div>
  );
}
