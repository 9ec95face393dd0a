/*
 * Draws two pins on map tiles in a box of fixed size. One view, fitted to the pins, serves both
 * tiles and labels, which keeps them aligned.
 */
import { cornerOf, fit, pinsOf, project } from "../map/projection.ts";
import { Credit, Tiles } from "../map/Tiles.tsx";
import styles from "./page.module.css";

const pins = pinsOf([
  { name: "中野河畔酒店", price: "¥520", lat: 35.7074, lon: 139.6638 },
  { name: "新宿站前", price: "¥760", lat: 35.6909, lon: 139.7003 },
]);
const size = { width: 520, height: 260 };

/** A map's ground, and where things stand on it. */
export function MapParts() {
  const view = fit(pins, size);
  const corner = cornerOf(view, size);
  return (
    <div className={styles.map}>
      <Tiles view={view} size={size} />
      {pins.map((pin) => {
        // `project` and `corner` must use the same zoom: their difference is the pin's place
        // inside the box.
        const { x, y } = project(pin, view.zoom);
        return (
          <b key={pin.id} style={{ left: x - corner.x, top: y - corner.y }}>
            {pin.label}
          </b>
        );
      })}
      <Credit />
    </div>
  );
}
