/*
 * Shows a single place at a fixed zoom, with a mark over the tiles. The tiles wait until the box
 * is measured, because its size decides where they begin and how many are needed.
 */
import { useRef } from "react";
import { Icon } from "../../kit/Icon.tsx";
import { useSize } from "../../kit/size.ts";
import type { Spot } from "./projection.ts";
import styles from "./TileMap.module.css";
import { Credit, Tiles } from "./Tiles.tsx";

/** Where one place is. */
export function TileMap({ lat, lon }: Spot) {
  const box = useRef<HTMLDivElement>(null);
  const size = useSize(box);
  return (
    <div className={styles.map} ref={box}>
      {size && <Tiles view={{ lat, lon, zoom: 15 }} size={size} />}
      <span className={styles.mark}>
        <Icon name="pin" size={14} />
      </span>
      <Credit />
    </div>
  );
}
