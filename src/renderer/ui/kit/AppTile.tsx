/*
 * Draws an app's square mark: its logo on a plate if there is one, otherwise the first letter of
 * its name on a colour derived from its id.
 */
import styles from "./AppTile.module.css";
import { appLogos } from "./logos.ts";

/**
 * The length takes part in the choice: adding a colour gives many ids another one.
 */
const tones = ["#111", "#3b5bdb", "#0c8599", "#e8590c", "#5f3dc4", "#2b8a3e", "#c2255c"];

/** The same colour for the same id. */
export const tone = (id: string): string => {
  // For "ab" the sum is 97 + 98 = 195, and 195 % 7 = 6 picks the last colour. Ids with the same
  // letters in another order share a colour, and an empty id gets the first.
  let sum = 0;
  for (let at = 0; at < id.length; at++) sum += id.charCodeAt(at);
  return tones[sum % tones.length]!;
};

interface AppTileProps {
  id: string;
  /**
   * Trimmed and split by code points, so an emoji in front stays whole; a blank name leaves the
   * square without a letter.
   */
  name: string;
  size?: number;
}

/** The square mark of an app. */
export function AppTile({ id, name, size = 36 }: AppTileProps) {
  // Only own keys count, so an id such as "constructor" doesn't find an inherited member.
  const logo = Object.hasOwn(appLogos, id) ? appLogos[id] : undefined;
  // Everything scales with `size`: 36 gives a radius of 9 and a logo of 21.6.
  const shape = { width: size, height: size, borderRadius: size * 0.25 };
  return logo ? (
    <span className={styles.plate} style={shape} aria-hidden="true">
      <img src={logo} alt="" width={size * 0.6} height={size * 0.6} draggable={false} />
    </span>
  ) : (
    <span
      className={styles.letter}
      style={{ ...shape, background: tone(id), fontSize: size * 0.42 }}
      aria-hidden="true"
    >
      {([...name.trim()][0] ?? "").toUpperCase()}
    </span>
  );
}
