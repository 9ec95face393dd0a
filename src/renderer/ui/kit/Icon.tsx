import { drawings, type IconName, type LineName, lines } from "./icons.tsx";

export type { IconName } from "./icons.tsx";

export interface IconProps<Name = IconName> {
  name: Name;
  /** 10 to 28. */
  size?: number;
  /** In grid units, .9 to 2. */
  stroke?: number;
}

/** Drawings whose line width no caller chooses. */
export const heavy: Partial<Record<IconName, number>> = { more: 2.4 };

export function Icon({ name, size = 16, stroke = 1.5 }: IconProps) {
  return (
    <svg
      className="icon-glyph"
      width={size}
      height={size}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth={heavy[name] ?? stroke}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {name in lines ? <path d={lines[name as LineName]} /> : drawings[name as keyof typeof drawings]}
    </svg>
  );
}

/** An icon for what a chat holds thousands of: each `svg` element of a page costs every one of its frames. */
export function Glyph({ name, size = 16, stroke = 1.5 }: IconProps<LineName>) {
  const image = maskOf(name, stroke);
  return (
    <span className="icon-glyph" style={{ width: size, height: size, maskImage: image }} aria-hidden="true" />
  );
}

const masks = new Map<string, string>();

function maskOf(name: LineName, stroke: number): string {
  const key = `${name} ${stroke}`;
  const known = masks.get(key);
  if (known) return known;
  const drawing =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="none" stroke="#000" stroke-width="${stroke}"` +
    ` stroke-linecap="round" stroke-linejoin="round"><path d="${lines[name]}"/></svg>`;
  const mask = `url("data:image/svg+xml,${encodeURIComponent(drawing)}")`;
  masks.set(key, mask);
  return mask;
}
