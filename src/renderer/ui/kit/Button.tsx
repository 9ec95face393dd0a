import type { ComponentProps } from "react";
import styles from "./Button.module.css";
import { classes } from "./classes.ts";
import { Hint, type Side } from "./Hint.tsx";
import { Icon, type IconName } from "./Icon.tsx";

export interface ButtonProps extends ComponentProps<"button"> {
  /** The main one leads and stands once per view; danger deletes; bare has no ground until the pointer comes. */
  tone?: "main" | "quiet" | "danger" | "bare";
  /** Height: 28, 32 (the usual one) or 36. */
  size?: 28 | 32 | 36;
  icon?: IconName;
  /** Takes no press for a moment; unlike a disabled one it keeps the focus. */
  early?: boolean;
}

export function Button(props: ButtonProps) {
  const { tone = "quiet", size = 32, icon, early, onClick, className, children, ...rest } = props;
  return (
    <button
      type="button"
      className={classes(styles.button, styles[tone], className)}
      data-size={size}
      aria-disabled={early || undefined}
      onClick={early ? undefined : onClick}
      {...rest}
    >
      {icon && <Icon name={icon} size={15} />}
      {children}
    </button>
  );
}

/** A press among words. */
export const WordButton = (props: ComponentProps<"button">) => (
  <button type="button" className={styles.word} {...props} />
);

export interface IconButtonProps extends Omit<ComponentProps<"button">, "children"> {
  name: IconName;
  /** Its name for a screen reader, and its tooltip. */
  label: string;
  /** The tooltip, where it says more than the name. */
  hint?: string;
  /** The target's side, 28 unless given; never under 24. */
  size?: number;
  iconSize?: number;
  /** Where the tooltip stands. */
  side?: Side;
}

export function IconButton({
  name,
  label,
  hint = label,
  size = 28,
  iconSize = 16,
  side = "bottom",
  className,
  style,
  ...rest
}: IconButtonProps) {
  return (
    <Hint label={hint} side={side}>
      <button
        type="button"
        className={classes(styles.icon, className)}
        aria-label={label}
        style={{ width: size, height: size, ...style }}
        {...rest}
      >
        <Icon name={name} size={iconSize} />
      </button>
    </Hint>
  );
}
