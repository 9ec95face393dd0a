import { Tooltip } from "@base-ui/react/tooltip";
import type { ReactElement } from "react";
import styles from "./Hint.module.css";
import { useShyOpen } from "./layers.ts";

export type Side = "top" | "right" | "bottom" | "left";

export interface HintProps {
  label: string;
  /** The trigger: one element that passes its properties and its ref on to a real one. */
  children: ReactElement;
  side?: Side;
}

/** A tooltip. */
export function Hint({ label, children, side = "top" }: HintProps) {
  const [open, setOpen] = useShyOpen();
  return (
    <Tooltip.Root open={open} onOpenChange={setOpen} disableHoverablePopup>
      <Tooltip.Trigger delay={400} render={children} />
      <Tooltip.Portal>
        <Tooltip.Positioner className={styles.place} side={side} sideOffset={6} collisionPadding={8}>
          <Tooltip.Popup className={styles.hint}>{label}</Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  );
}
