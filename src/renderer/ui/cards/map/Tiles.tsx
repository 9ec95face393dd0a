import type { Size } from "../../kit/size.ts";
import { cornerOf, type MapView, tilesOf } from "./projection.ts";
import styles from "./Tiles.module.css";

/** The ground of a map; what stands on it goes over it. A tile that is not to be had leaves the ground bare. */
export const Tiles = ({ view, size }: { view: MapView; size: Size }) => (
  <div className={styles.tiles} aria-hidden="true">
    {tilesOf(view.zoom, cornerOf(view, size), size).map(({ key, x, y, address }) => (
      <img
        key={key}
        src={address}
        alt=""
        draggable={false}
        referrerPolicy="no-referrer"
        style={{ transform: `translate(${x}px, ${y}px)` }}
        onError={({ currentTarget }) => {
          currentTarget.hidden = true;
        }}
      />
    ))}
  </div>
);

/** Whose map it is. */
export const Credit = () => <small className={styles.credit}>© OpenStreetMap</small>;
