export interface SwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
  label: string;
  /** The track when on. */
  color?: string;
}

export function Switch({ label }: SwitchProps) {
  return label;
}
