import { tileService } from "../../../../shared/defaults.ts";
import type { ListingItem } from "../../../app/model/listings.ts";
import type { Size } from "../../kit/size.ts";
import { said } from "../listing/listing-texts.ts";

/** A position on earth, in degrees. */
export interface Spot {
  lat: number;
  lon: number;
}

/** A position on the whole map at one zoom level, in pixels; x grows eastwards, y southwards. */
export interface Point {
  x: number;
  y: number;
}

export interface MapView extends Spot {
  zoom: number;
}

export interface PricePin extends Spot {
  /** The hotel's place among the listing's items. */
  id: number;
  /** Its price. */
  label: string;
  name: string;
}

/** The edge of one tile, in pixels. */
export const tile = 256;

export const deepest = 18;
export const widest = 3;

const scale = (zoom: number): number => tile * 2 ** zoom;

export function project({ lat, lon }: Spot, zoom: number): Point {
  const angle = (Math.min(85, Math.max(-85, lat)) * Math.PI) / 180;
  const north = Math.log(Math.tan(angle) + 1 / Math.cos(angle)) / Math.PI;
  return { x: ((lon + 180) / 360) * scale(zoom), y: ((1 - north) / 2) * scale(zoom) };
}

export function unproject({ x, y }: Point, zoom: number): Spot {
  const north = Math.PI * (1 - (2 * y) / scale(zoom));
  return {
    lat: (Math.atan(Math.sinh(north)) * 180) / Math.PI,
    lon: (x / scale(zoom)) * 360 - 180,
  };
}

/** The closest view that holds all pins, with room for what they say. */
export function fit(pins: readonly Spot[], { width, height }: Size): MapView {
  if (pins.length === 0) return { zoom: 12, lat: 0, lon: 0 };
  for (let zoom = 16; zoom >= widest; zoom--) {
    const points = pins.map((pin) => project(pin, zoom));
    const [left, right] = ends(points.map(({ x }) => x));
    const [top, bottom] = ends(points.map(({ y }) => y));
    if (right - left < width - 120 && bottom - top < height - 110) {
      return { zoom, ...unproject({ x: (left + right) / 2, y: (top + bottom) / 2 }, zoom) };
    }
  }
  const { lat, lon } = pins[0]!;
  return { zoom: widest, lat, lon };
}

const ends = (values: number[]): [number, number] => [Math.min(...values), Math.max(...values)];

/** Where the box's upper left corner lies on the map. */
export function cornerOf(view: MapView, { width, height }: Size): Point {
  const { x, y } = project(view, view.zoom);
  return { x: x - width / 2, y: y - height / 2 };
}

export interface Tile extends Point {
  key: string;
  address: string;
}

/** The tiles that cover the box, from its corner on. The world goes on to the east and the west. */
export function tilesOf(zoom: number, corner: Point, { width, height }: Size): Tile[] {
  const most = 2 ** zoom;
  const tiles: Tile[] = [];
  for (let row = Math.floor(corner.y / tile); row <= Math.floor((corner.y + height) / tile); row++) {
    if (row < 0 || row >= most) continue;
    for (let column = Math.floor(corner.x / tile); column <= (corner.x + width) / tile; column++) {
      tiles.push({
        key: `${zoom}/${column}/${row}`,
        x: column * tile - corner.x,
        y: row * tile - corner.y,
        address: `${tileService}/${zoom}/${((column % most) + most) % most}/${row}.png`,
      });
    }
  }
  return tiles;
}

/** One pin for each hotel that has a position. */
export const pinsOf = (items: readonly ListingItem[]): PricePin[] =>
  items.flatMap(({ lat, lon, price, name }, id) =>
    typeof lat === "number" && typeof lon === "number"
      ? [{ id, lat, lon, label: said(price) || "·", name: said(name) }]
      : [],
  );
