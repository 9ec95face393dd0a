/*
 * Draws pins and clusters over map tiles, in a view fitted to the pins until a zoom replaces it.
 * The view's zoom decides which pins merge, and its centre gives the corner by which map pixels
 * become box pixels. Pressing a cluster zooms in around it; pressing a lone pin only reports its
 * id to the owner, who hands the selection back as a prop.
 */
import { type ReactNode, useMemo, useRef, useState } from "react";
import { Icon } from "../../kit/Icon.tsx";
import type { Size } from "../../kit/size.ts";
import { useSize } from "../../kit/size.ts";
import { groupsOf, type PinGroup } from "./groups.ts";
import styles from "./PriceMap.module.css";
import {
  cornerOf,
  deepest,
  fit,
  type MapView,
  type Point,
  type PricePin,
  project,
  unproject,
  widest,
} from "./projection.ts";
import { Credit, Tiles } from "./Tiles.tsx";

interface PriceMapProps {
  pins: readonly PricePin[];
  /**
   * A pin's `id`, which need not be its index in `pins`, since items without a position get no
   * pin.
   */
  selected?: number;
  onSelect?(id: number): void;
  height?: number | string;
  /** How many there are, in the corner. */
  count?: string;
  /** Shows the map larger, or as it was. */
  onExpand?(): void;
  expanded?: boolean;
  /** What the owner lays over the map, and how much of its lower edge that covers. */
  children?: ReactNode;
  covered?: number;
}

/** Where hotels are, and what a night costs. */
export function PriceMap({
  pins,
  selected,
  onSelect,
  height = 260,
  count,
  onExpand,
  expanded = false,
  children,
  covered = 0,
}: PriceMapProps) {
  const box = useRef<HTMLDivElement>(null);
  const measured = useSize(box);
  // Stands in until the box is measured, and also for a measured 0, hence `||` and not `??`.
  const size: Size = { width: measured?.width || 520, height: measured?.height || 260 };
  const { width: boxWidth, height: boxHeight } = size;
  // Depends on plain numbers because `size` is a new object at each render. The covered strip is
  // taken off, so that the pins fit into what stays visible.
  const fitting = useMemo(
    () => fit(pins, { width: boxWidth, height: boxHeight - covered }),
    [pins, boxWidth, boxHeight, covered],
  );
  // Once set, it wins over `fitting`: later pins or another box size no longer change the zoom or
  // the centre.
  const [fixed, fix] = useState<MapView>();
  const view = fixed ?? fitting;
  const groups = useMemo(() => groupsOf(pins, view.zoom, selected), [pins, view.zoom, selected]);
  const { x, y } = project(view, view.zoom);
  /** In the middle of what is to be seen of the map. */
  const centred: MapView = { zoom: view.zoom, ...unproject({ x, y: y + covered / 2 }, view.zoom) };
  // With a height of 260 and 100 covered, the centre moves down by 50 and the corner lies 80 above
  // the view's point, the middle of the visible 160.
  const corner = cornerOf(centred, size);

  // `point` must be in pixels of the current zoom, not of the new one, as it is turned back into
  // degrees with `view.zoom`.
  const zoomTo = (zoom: number, point: Point = project(view, view.zoom)) =>
    fix({ zoom: Math.min(deepest, Math.max(widest, zoom)), ...unproject(point, view.zoom) });

  return (
    <div className={styles.map} ref={box} style={{ height }}>
      <Tiles view={centred} size={size} />
      {groups.map((group) => {
        const at = { x: group.x - corner.x, y: group.y - corner.y };
        // Two levels make distances four times as large: pins 45 pixels apart come to 180, well
        // past the 46 at which they merge.
        if (group.ids.length > 1) {
          return (
            <Cluster
              key={group.ids.join()}
              group={group}
              at={at}
              size={{ width: size.width, height: size.height - covered }}
              onClick={() => zoomTo(view.zoom + 2, group)}
            />
          );
        }
        // Always found, as the groups are made from these same pins.
        const pin = pins.find(({ id }) => id === group.ids[0])!;
        // A lone pin outside the box is left out, whereas a cluster is held at the edge.
        return (
          inside(at, size) && (
            <button
              type="button"
              key={pin.id}
              className={styles.pin}
              style={{ left: at.x, top: at.y }}
              aria-pressed={pin.id === selected}
              aria-label={`${pin.name}，${pin.label}`}
              onClick={() => onSelect?.(pin.id)}
            >
              <b>{pin.label}</b>
              {pin.id === selected && <span>{pin.name}</span>}
            </button>
          )
        );
      })}
      {count && <span className={styles.count}>{count}</span>}
      <div className={styles.tools}>
        {onExpand && (
          <button type="button" aria-label={expanded ? "缩小地图" : "放大地图"} onClick={onExpand}>
            <Icon name={expanded ? "window" : "open"} size={14} />
          </button>
        )}
        <span>
          <button type="button" aria-label="放大" onClick={() => zoomTo(view.zoom + 1)}>
            +
          </button>
          <button type="button" aria-label="缩小" onClick={() => zoomTo(view.zoom - 1)}>
            −
          </button>
        </span>
      </div>
      <Credit />
      {children}
    </div>
  );
}

const inside = ({ x, y }: Point, { width, height }: Size): boolean =>
  x > 8 && y > 8 && x < width - 8 && y < height - 8;

/**
 * Least distance of a cluster's position from the sides: in a box 520 wide, an x of -300 becomes
 * 16 and 900 becomes 504.
 */
const edge = 16;

interface ClusterProps {
  group: PinGroup;
  at: Point;
  /**
   * The visible part only, so that a cluster isn't held beneath what covers the map.
   */
  size: Size;
  onClick(): void;
}

/** What lies outside the box waits at its edge. */
const Cluster = ({ group, at, size, onClick }: ClusterProps) => (
  <button
    type="button"
    className={styles.cluster}
    style={{
      left: Math.min(size.width - edge, Math.max(edge, at.x)),
      top: Math.min(size.height - edge, Math.max(edge, at.y)),
      opacity: inside(at, size) ? 1 : 0.85,
    }}
    aria-label={`${group.ids.length} 家，放大看`}
    onClick={onClick}
  >
    {group.ids.length}
  </button>
);
