/*
 * Places a card beside the trigger that `rest` belongs to, open for as long as it is mounted. The
 * card reports the pointer's coming and going to that same `rest`, so trigger and card share one
 * state.
 */
import { PreviewCard } from "@base-ui/react/preview-card";
import { leaving } from "./leave.ts";
import styles from "./Peek.module.css";
import type { PeekAtProps } from "./Peek.tsx";

const fade = leaving(150);
/**
 * Replaced as a whole by a given `frame`, which therefore has to bring both width and padding.
 */
const usual = { width: 260, padding: "10px 12px" };

export const PeekLayer = ({ rest, side = "right", frame = usual, label, children }: PeekAtProps) => (
  <PreviewCard.Root open>
    <PreviewCard.Portal>
      <PreviewCard.Positioner
        className={styles.place}
        ref={fade}
        anchor={rest.anchor}
        positionMethod="fixed"
        side={side}
        align="start"
        sideOffset={6}
        collisionPadding={8}
      >
        <PreviewCard.Popup
          className={styles.card}
          style={frame}
          aria-label={label}
          onPointerEnter={rest.keep}
          onPointerLeave={rest.leave}
        >
          {children}
        </PreviewCard.Popup>
      </PreviewCard.Positioner>
    </PreviewCard.Portal>
  </PreviewCard.Root>
);
