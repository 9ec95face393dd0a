import { Dialog } from "@base-ui/react/dialog";
import {
  type ComponentProps,
  type CSSProperties,
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useRef,
  useState,
} from "react";
import { Named, useNamed } from "./acting.ts";
import { Button, IconButton, type IconButtonProps } from "./Button.tsx";
import { Confirm } from "./Confirm.tsx";
import { classes } from "./classes.ts";
import { focusAtOnce, homeOf, keepFocus, useClosed, useFocusBack, useGuard, useLayer } from "./layers.ts";
import { leaving } from "./leave.ts";
import styles from "./Sheet.module.css";
import { Losing } from "./words.ts";

interface SheetProps {
  /** Every dismissal: Escape, a press outside the children, a `CloseButton`. */
  onClose(): void;
  /** Takes Escape over, to step back from an inner view. */
  onEscape?(): void;
  /** The dialog's name for a screen reader. */
  label: string;
  /** What is asked before something written is lost. */
  asks?: Partial<Question>;
  children: ReactNode;
}

interface Question {
  title: string;
  action: string;
  /** What becomes of it. */
  lost: string;
}

const usual: Question = { title: "就这样关掉？", action: "关掉", lost: "刚才写的会丢掉。" };

/** What goes with the sheet: it is marked so, or nobody can see it. */
const unsaved = "[data-unsaved], input[type=password]:not([data-sent] *)";

const holdsUnsaved = (sheet: Element): boolean =>
  Array.from(sheet.querySelectorAll(unsaved)).some(
    (one) => one.hasAttribute("data-unsaved") || (one as HTMLInputElement).value !== "",
  );

const fade = leaving(150);

const Closing = createContext(() => {});

/**
 * A modal dialog over the dimmed window, open as long as it is drawn. The children bring their frame, and mark by
 * `data-unsaved` what would be lost with it: then every way out asks first. Who agrees finds nothing again of what the
 * parts within keep by `useWords`.
 */
export function Sheet({ onClose, onEscape, label, asks, children }: SheetProps) {
  const takes = useLayer("sheet");
  useFocusBack();
  const holder = useRef<HTMLDivElement>(null);
  const hold = useCallback((element: HTMLDivElement | null) => {
    holder.current = element;
    return homeOf(element);
  }, []);
  const [asked, ask] = useState<() => void>();
  const [typed] = useState(() => new Set<() => void>());
  const leaving = (next: () => void) => {
    if (holder.current && holdsUnsaved(holder.current)) ask(() => next);
    else next();
  };
  useGuard(leaving);
  useClosed(onClose);
  const close = () => leaving(onClose);
  const { title, action, lost } = { ...usual, ...asks };
  const dismiss = (wanted: boolean, details: Dialog.Root.ChangeEventDetails) => {
    if (wanted) return;
    if (!takes(details)) details.cancel();
    else if (details.reason === "escape-key" && onEscape) onEscape();
    else close();
  };
  return (
    <Dialog.Root open onOpenChange={dismiss} modal="trap-focus">
      <Dialog.Portal>
        <Dialog.Backdrop className={styles.dim} ref={fade} forceRender />
        <Dialog.Viewport className={styles.place} ref={fade} onMouseDown={keepFocus}>
          <Dialog.Popup
            className={styles.holder}
            ref={hold}
            aria-modal
            initialFocus={focusAtOnce(holder)}
            finalFocus={false}
            aria-label={label}
          >
            <Closing value={close}>
              <Losing value={typed}>
                <Named value={useNamed(label)}>{children}</Named>
              </Losing>
            </Closing>
            {asked && (
              <Confirm
                title={title}
                action={action}
                danger
                onConfirm={() => {
                  ask(undefined);
                  for (const lose of typed) lose();
                  asked();
                }}
                onCancel={() => ask(undefined)}
              >
                {lost}
              </Confirm>
            )}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** Closes the sheet around it: by a cross, or by its words. */
export function CloseButton({ children, ...rest }: Partial<IconButtonProps> & { children?: ReactNode }) {
  const close = useContext(Closing);
  return children ? (
    <Button onClick={close}>{children}</Button>
  ) : (
    <IconButton name="close" label="关闭" onClick={close} {...rest} />
  );
}

interface SheetFrameProps extends ComponentProps<"div"> {
  width?: number;
}

/** The common frame of a sheet: scrolls, rises into place, and fills the lower edge of a narrow window. */
export function SheetFrame({ width, className, style, ...rest }: SheetFrameProps) {
  const measured = { "--width": width && `${width}px`, ...style } as CSSProperties;
  return <div className={classes(styles.frame, className)} style={measured} {...rest} />;
}
