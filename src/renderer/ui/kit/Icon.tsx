import { drawings, type IconName, type LineName, lines } from "./icons.tsx";

export type { IconName } from "./icons.tsx";

interface IconProps<Name = IconName> {
  name: Name;
  /** 10 to 28. */
  size?: number;
  /** In grid units, .9 to 2. */
  stroke?: number;
}

/** Drawings whose line width no caller chooses. */
const heavy: Partial<Record<IconName, number>> = { more: 2.4 };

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
export const Glyph = ({ name, size = 16, stroke = 1.5 }: IconProps<LineName>) => (
  <span className={`icon-glyph ${classOf(name, size, stroke)}`} aria-hidden="true" />
);

const classNames = new Map<string, string>();
let sheet: CSSStyleSheet | undefined;

/** All glyphs that look the same share one rule: the browser keeps a style and a picture of its own for each `style`. */
function classOf(name: LineName, size: number, stroke: number): string {
  const key = `${name} ${size} ${stroke}`;
  const known = classNames.get(key);
  if (known) return known;
  const drawing =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="none" stroke="#000" stroke-width="${stroke}"` +
    ` stroke-linecap="round" stroke-linejoin="round"><path d="${lines[name]}"/></svg>`;
  const mask = `url("data:image/svg+xml,${encodeURIComponent(drawing)}")`;
  const className = `glyph-${classNames.size}`;
  sheet ??= document.head.appendChild(document.createElement("style")).sheet!;
  sheet.insertRule(
    `span.icon-glyph.${className} { width: ${size}px; height: ${size}px; mask-image: ${mask}; }`,
  );
  classNames.set(key, className);
  return className;
}
