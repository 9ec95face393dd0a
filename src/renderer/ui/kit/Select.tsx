export interface Option {
  value: string;
  label: string;
}

export interface SelectProps {
  value: string;
  options: readonly Option[];
  onChange(value: string): void;
  label: string;
  disabled?: boolean;
}

export function Select({ label }: SelectProps) {
  return label;
}
