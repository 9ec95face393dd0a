import type { CSSProperties } from "react";
import { type Look, toneOf } from "../../app/model/looks.ts";

const light = "#ffffff";
const dark = "#1f1f1e";

const brightness = (color: string): number => {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(color.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
};

/** White or dark, whichever can be read on the colour. */
const inkOn = (color: string): string => (1.05 / (brightness(color) + 0.05) >= 4.5 ? light : dark);

/** The colours of the person's bubbles in a Bot's chat, for an element around the lines. */
export function toneStyle(look: Look): CSSProperties {
  const tone = toneOf(look);
  // On the dark page the darkest bubble would be gone.
  const shown = look.color === "ink" || look.color === "snow" ? `light-dark(${tone}, #3b3f4b)` : tone;
  const ink = inkOn(tone);
  const plate = ink === light ? "rgb(0 0 0 / 22%)" : "rgb(255 255 255 / 32%)";
  return { "--tone": shown, "--on-tone": ink, "--plate": plate } as CSSProperties;
}
