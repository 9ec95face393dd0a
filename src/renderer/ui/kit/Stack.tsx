import { createContext, use } from "react";
import type { Look } from "../../app/model/looks.ts";
import { Avatar } from "./Avatar.tsx";
import styles from "./Stack.module.css";

/** The person's letters, from the name of their computer; the page hands them to the kit: `<Me value={…}>`. */
export const Me = createContext("我");

interface StackProps {
  looks: readonly Look[];
  size?: number;
}

/** Where the tiles stand, the person's first, by how many there are; in steps from the upper left corner. */
const spots: Record<number, readonly (readonly [number, number])[]> = {
  2: [
    [0, 0],
    [1, 1],
  ],
  3: [
    [0, 0],
    [1, 0],
    [0.5, 1],
  ],
};
const corners = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const;

/** The face of a room: the person and up to three of its Bots. */
export function Stack({ looks, size = 32 }: StackProps) {
  const shown = looks.slice(0, 3);
  const me = use(Me);
  /** Small tiles would hide each other's faces if they overlapped. */
  const small = size < 32;
  const tile = small ? Math.floor((size - 1) / 2) : Math.round(0.54 * size);
  const places = spots[shown.length + 1] ?? corners;
  const at = (place: number) => {
    const [x, y] = places[place]!;
    return { left: x * (size - tile), top: y * (size - tile) };
  };
  const letters = { width: tile, height: tile, fontSize: Math.max(7, Math.round(0.34 * tile)) };
  return (
    <span className={styles.stack} style={{ width: size, height: size }} aria-hidden="true">
      <span className={styles.me} style={{ ...at(0), ...letters }}>
        {small ? Array.from(me)[0] : me}
      </span>
      {shown.map((look, index) => (
        <span key={index} className={styles.member} style={at(index + 1)}>
          <Avatar look={look} size={tile} />
        </span>
      ))}
    </span>
  );
}
