import { type ReactNode, useLayoutEffect, useRef } from "react";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { CloseButton, Sheet, SheetFrame } from "../../../src/renderer/ui/kit/Sheet.tsx";
import styles from "./PhoneSheet.module.css";

interface PhoneSheetProps {
  /** The sheet's name for a screen reader. */
  label: string;
  /** Drawn in the head; a first page may have none. */
  title?: string;
  /** Back to the page before. Without it the sheet closes. */
  onBack?(): void;
  /** Every dismissal but a step back. */
  onClose(): void;
  /** Something was written that goes with the sheet: it asks first. */
  unsaved?: boolean;
  /** At the end of the head. */
  end?: ReactNode;
  /** Which page is shown; another one begins at its top. */
  page?: string;
  width?: number;
  /** Only as high as what it holds. */
  low?: boolean;
  children: ReactNode;
  /** Below the page, always in sight. */
  foot?: ReactNode;
}

/** What lies over the phone's page: nearly all of it on a phone, a window of its own on a tablet. */
export function PhoneSheet(props: PhoneSheetProps) {
  const { label, title, onBack, onClose, unsaved, end, page, width = 520, low, children, foot } = props;
  const body = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page begins at its top
  useLayoutEffect(() => {
    if (body.current) body.current.scrollTop = 0;
  }, [page]);
  return (
    <Sheet
      label={label}
      onClose={onClose}
      onEscape={onBack}
      asks={{ title: "不保存就离开？", action: "不保存" }}
    >
      <SheetFrame width={width} className={styles.sheet} data-low={low || undefined}>
        <header className={styles.head}>
          {onBack ? (
            <IconButton name="back" label="返回" size={44} iconSize={20} onClick={onBack} />
          ) : (
            <CloseButton className={styles.close} size={44} iconSize={18} />
          )}
          <h2 className={styles.title}>{title}</h2>
          <div className={styles.end}>{end}</div>
        </header>
        <div className={styles.body} ref={body} data-unsaved={unsaved || undefined}>
          {children}
        </div>
        {foot}
      </SheetFrame>
    </Sheet>
  );
}
