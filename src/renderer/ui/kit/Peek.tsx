import { PreviewCard } from "@base-ui/react/preview-card";
import type { ReactElement, ReactNode } from "react";
import type { Side } from "./Hint.tsx";
import { useShyOpen } from "./layers.ts";
import styles from "./Peek.module.css";

export interface PeekProps {
  /** The trigger: one element that passes its properties and its ref on to a real one. */
  children: ReactElement;
  content: ReactNode;
  side?: Side;
  /** While a menu is open or something is dragged; closes an open card at once. */
  disabled?: boolean;
  /** Width and inner spacing; 260 and "10px 12px" unless given. */
  frame?: { width: number; padding: number | string };
}

const card = { width: 260, padding: "10px 12px" };

/** A card that shows more about what the pointer rests on. */
export function Peek({ children, content, side = "right", disabled = false, frame = card }: PeekProps) {
  const [wanted, setWanted] = useShyOpen();
  if (disabled && wanted) setWanted(false);
  return (
    <PreviewCard.Root open={wanted && !disabled} onOpenChange={(open) => setWanted(open && !disabled)}>
      <PreviewCard.Trigger delay={350} closeDelay={80} render={children} />
      <PreviewCard.Portal>
        <PreviewCard.Positioner
          className={styles.place}
          positionMethod="fixed"
          side={side}
          align="start"
          sideOffset={6}
          collisionPadding={8}
        >
          <PreviewCard.Popup className={styles.card} style={frame}>
            {content}
          </PreviewCard.Popup>
        </PreviewCard.Positioner>
      </PreviewCard.Portal>
    </PreviewCard.Root>
  );
}
