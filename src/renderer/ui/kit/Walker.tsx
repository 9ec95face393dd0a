import { brandLook, eyeColor, layerPath, sizeOf } from "../../app/model/looks.ts";
import { Layers } from "./Avatar.tsx";
import styles from "./Walker.module.css";

interface WalkerProps {
  size?: number;
  label?: string;
}

const { shape, color } = brandLook;
const grid = `0 0 ${sizeOf(shape)} ${sizeOf(shape)}`;

const frames = (["a", "b"] as const).map((legs) => (
  <g key={legs} className={styles[legs]}>
    <Layers look={brandLook} legs={legs} />
    <path d={layerPath(shape, "eyes", legs)} fill={eyeColor(color)} />
  </g>
));

/** Something is under way: the brand figure walks from left to right. */
export function Walker({ size = 20, label = "在忙" }: WalkerProps) {
  return (
    <span className={styles.strip} role="status" aria-label={label} style={{ height: size }}>
      <svg className={styles.body} width={size} height={size} viewBox={grid} aria-hidden="true">
        {frames}
      </svg>
    </span>
  );
}
