import { Select as Base } from "@base-ui/react/select";
import { useState } from "react";
import { Icon } from "./Icon.tsx";
import { useLayer } from "./layers.ts";
import { useBarred } from "./owners.tsx";
import styles from "./Select.module.css";

interface Option {
  value: string;
  label: string;
}

interface SelectProps {
  value: string;
  options: readonly Option[];
  onChange(value: string): void;
  label: string;
  disabled?: boolean;
}

export function Select({ value, options, onChange, label, disabled }: SelectProps) {
  const [open, setOpen] = useState(false);
  const takes = useLayer("question", open);
  const barred = useBarred();
  return (
    <Base.Root
      items={options}
      value={value}
      // The library also chooses by itself: by letters while it is closed, and where the chosen option has gone.
      onValueChange={(next, { reason }) => reason === "item-press" && next !== null && onChange(next)}
      open={open}
      onOpenChange={(wanted, details) => {
        if (wanted || takes(details)) setOpen(wanted);
        else details.cancel();
      }}
      modal={false}
      disabled={disabled || barred}
    >
      <Base.Trigger className={styles.trigger} aria-label={label}>
        <Base.Value className={styles.value} />
        <Icon name="down" size={12} />
      </Base.Trigger>
      <Base.Portal>
        <Base.Positioner
          className={styles.place}
          positionMethod="fixed"
          side="bottom"
          align="end"
          sideOffset={7}
          collisionPadding={8}
          alignItemWithTrigger={false}
        >
          <Base.Popup className={styles.popup}>
            <Base.List className={styles.list}>
              {options.map((option) => (
                <Base.Item key={option.value} value={option.value} className={styles.row}>
                  <Base.ItemText className={styles.value}>{option.label}</Base.ItemText>
                  <Base.ItemIndicator>
                    <Icon name="check" size={13} />
                  </Base.ItemIndicator>
                </Base.Item>
              ))}
            </Base.List>
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
