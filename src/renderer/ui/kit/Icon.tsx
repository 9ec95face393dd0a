import { type IconName, paths } from "./icons.tsx";

export type { IconName } from "./icons.tsx";

export interface IconProps {
  name: IconName;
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
      {paths[name]}
    </svg>
  );
}
