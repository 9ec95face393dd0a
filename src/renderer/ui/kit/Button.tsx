import type { ComponentProps } from "react";
import type { IconName } from "./Icon.tsx";

export interface ButtonProps extends ComponentProps<"button"> {
  /** The dark one leads and stands once per view; danger deletes; bare has no ground until the pointer comes. */
  tone?: "main" | "quiet" | "danger" | "bare";
  /** Height: 28, 32 (the usual one) or 36. */
  size?: 28 | 32 | 36;
  icon?: IconName;
}

export function Button({ tone = "quiet", size = 32, icon, children, ...rest }: ButtonProps) {
  return (
    <button type="button" data-tone={tone} data-size={size} data-icon={icon} {...rest}>
      {children}
    </button>
  );
}

export interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  name: IconName;
  /** Its name for a screen reader, and its tooltip. */
  label: string;
  /** The target's side, 28 unless given; never under 24. */
  size?: number;
  iconSize?: number;
  stroke?: number;
  side?: "top" | "right" | "bottom" | "left";
}

export function IconButton({ name, label, size = 28, iconSize, stroke, side, ...rest }: IconButtonProps) {
  return (
    <button type="button" aria-label={label} data-all={[name, size, iconSize, stroke, side]} {...rest} />
  );
}
