import { Dialog } from "@base-ui/react/dialog";
import { type ComponentProps, type CSSProperties, type ReactNode, useRef } from "react";
import { classes } from "./classes.ts";
import { keepFocus, useFocusBack, useLayer } from "./layers.ts";
import { leaving } from "./leave.ts";
import styles from "./Sheet.module.css";

export interface SheetProps {
  /** Every dismissal: Escape, a press outside the children. */
  onClose(): void;
  /** Takes Escape over, to step back from an inner view. */
  onEscape?(): void;
  /** The dialog's name for a screen reader. */
  label: string;
  children: ReactNode;
}

const fade = leaving(150);

/** A modal dialog over the dimmed window, open as long as it is drawn. The children bring their frame. */
export function Sheet({ onClose, onEscape, label, children }: SheetProps) {
  const takes = useLayer("sheet");
  useFocusBack();
  const holder = useRef<HTMLDivElement>(null);
  const dismiss = (wanted: boolean, details: Dialog.Root.ChangeEventDetails) => {
    if (wanted) return;
    if (!takes(details)) details.cancel();
    else if (details.reason === "escape-key" && onEscape) onEscape();
    else onClose();
  };
  return (
    <Dialog.Root open onOpenChange={dismiss} modal="trap-focus">
      <Dialog.Portal>
        <Dialog.Backdrop className={styles.dim} ref={fade} forceRender />
        <Dialog.Viewport className={styles.place} ref={fade} onMouseDown={keepFocus}>
          <Dialog.Popup
            className={styles.holder}
            ref={holder}
            initialFocus={holder}
            finalFocus={false}
            aria-label={label}
          >
            {children}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

export interface SheetFrameProps extends ComponentProps<"div"> {
  width?: number;
}

/** The common frame of a sheet: scrolls, rises into place, and fills the lower edge of a narrow window. */
export function SheetFrame({ width, className, style, ...rest }: SheetFrameProps) {
  const measured = { "--width": width && `${width}px`, ...style } as CSSProperties;
  return <div className={classes(styles.frame, className)} style={measured} {...rest} />;
}
