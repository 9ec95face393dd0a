import { Popover } from "@base-ui/react/popover";
import type { ReactNode, RefObject } from "react";
import { useLayer } from "../kit/layers.ts";
import { leaving } from "../kit/leave.ts";
import styles from "./LookPopup.module.css";

interface LookPopupProps {
  /** The face that opens it, and closes it when it is pressed again. */
  face: RefObject<HTMLElement | null>;
  onClose(): void;
  children: ReactNode;
}

const fade = leaving(150);

/** Stands below a Bot's face and moves nothing. */
export function LookPopup({ face, onClose, children }: LookPopupProps) {
  const takes = useLayer("question");
  const dismiss = (wanted: boolean, details: Popover.Root.ChangeEventDetails) => {
    if (wanted) return;
    const again = details.reason === "outside-press" && face.current?.contains(details.event.target as Node);
    if (again || details.reason === "focus-out" || !takes(details)) details.cancel();
    else onClose();
  };
  return (
    <Popover.Root open onOpenChange={dismiss}>
      <Popover.Portal>
        <Popover.Positioner
          className={styles.place}
          ref={fade}
          anchor={face}
          positionMethod="fixed"
          sideOffset={8}
          collisionPadding={8}
        >
          <Popover.Popup className={styles.popup} finalFocus={face} aria-label="头像">
            {children}
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
