/*
 * Places a label beside its anchor as a tooltip that is open for as long as it is mounted, so
 * whoever draws it decides when it goes.
 */
import { Tooltip } from "@base-ui/react/tooltip";
import type { RefObject } from "react";
import styles from "./Hint.module.css";
import type { Side } from "./Hint.tsx";
import { leaving } from "./leave.ts";

interface HintLayerProps {
  label: string;
  side: Side;
  anchor: RefObject<Element | null>;
}

/**
 * Made once, so React sees the same ref at each render and doesn't detach and reattach it.
 */
const fade = leaving(100);

export const HintLayer = ({ label, side, anchor }: HintLayerProps) => (
  <Tooltip.Root open>
    <Tooltip.Portal>
      <Tooltip.Positioner
        className={styles.place}
        ref={fade}
        anchor={anchor}
        side={side}
        sideOffset={6}
        collisionPadding={8}
      >
        <Tooltip.Popup className={styles.hint}>{label}</Tooltip.Popup>
      </Tooltip.Positioner>
    </Tooltip.Portal>
  </Tooltip.Root>
);
