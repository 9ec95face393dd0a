import { Switch as Base } from "@base-ui/react/switch";
import type { CSSProperties } from "react";
import { useBarred } from "./owners.tsx";
import styles from "./Switch.module.css";

interface SwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
  label: string;
  /** The track when on. */
  color?: string;
}

export function Switch({ checked, onChange, disabled, label, color }: SwitchProps) {
  const barred = useBarred();
  return (
    <Base.Root
      className={styles.track}
      checked={checked}
      onCheckedChange={(next) => onChange(next)}
      disabled={disabled || barred}
      aria-label={label}
      style={color ? ({ "--on": color } as CSSProperties) : undefined}
    >
      <Base.Thumb className={styles.knob} />
    </Base.Root>
  );
}
