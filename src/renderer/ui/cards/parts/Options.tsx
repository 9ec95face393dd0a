import type { KeyboardEvent, ReactNode } from "react";
import { classes } from "../../kit/classes.ts";
import styles from "./Options.module.css";

const steps: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

export const without = (picked: readonly string[], option: string) => picked.filter((one) => one !== option);

/** The arrow keys lead from one option to the next and choose none; Enter chooses, as the space bar does. */
function walk(event: KeyboardEvent<HTMLElement>) {
  const options = [...event.currentTarget.querySelectorAll<HTMLInputElement>("input:enabled")];
  const at = options.indexOf(event.target as HTMLInputElement);
  const step = steps[event.key];
  if (at < 0 || (!step && event.key !== "Enter")) return;
  event.preventDefault();
  if (step) options.at((at + step) % options.length)!.focus();
  else options[at]!.click();
}

interface OptionsProps {
  label: string;
  className?: string;
  children: ReactNode;
}

/** What a question offers; its `Option`s are chosen one by one. */
export const Options = ({ label, className, children }: OptionsProps) => (
  <fieldset aria-label={label} className={classes(styles.options, className)} onKeyDown={walk}>
    {children}
  </fieldset>
);

interface OptionProps {
  /** The same for all options of which one is chosen; without it any number may be. */
  group?: string;
  chosen: boolean;
  disabled?: boolean;
  /** Takes no press of a pointer for a moment: choosing sends the answer, and it may have come under the finger. */
  early?: boolean;
  onChoose(): void;
  className?: string;
  children: ReactNode;
}

export const Option = ({ group, chosen, disabled, early, onChoose, className, children }: OptionProps) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: keys choose by the input within, and are always meant
  <label
    className={classes(styles.option, className)}
    data-off={disabled || undefined}
    data-chosen={chosen || undefined}
    onClick={(event) => early && event.detail > 0 && event.preventDefault()}
  >
    <input
      type={group === undefined ? "checkbox" : "radio"}
      name={group}
      checked={chosen}
      disabled={disabled}
      aria-disabled={early || undefined}
      onChange={onChoose}
    />
    {children}
  </label>
);
