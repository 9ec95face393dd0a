import { AlertDialog } from "@base-ui/react/alert-dialog";
import { type ReactNode, useRef } from "react";
import { oneLine } from "../../../shared/visible.ts";
import { Button } from "./Button.tsx";
import styles from "./Confirm.module.css";
import { focusAtOnce, keepFocus, useFocusBack, useLayer, useWayBack } from "./layers.ts";
import { leaving } from "./leave.ts";

interface ConfirmProps {
  /** Whom it is about, drawn above the title. */
  face?: ReactNode;
  title?: string;
  /** The description. */
  children?: ReactNode;
  /** The text of the button that confirms; without it there is only the way back. */
  action?: string;
  danger?: boolean;
  /** It may have come while the person writes: their next key must not agree to anything. */
  unasked?: boolean;
  /** It has not been there for long enough to be meant. */
  early?: boolean;
  /** While the work runs, only cancelling is possible. */
  busy?: boolean;
  /** Closes nothing: stop drawing the dialog when the work is done. */
  onConfirm?(): void;
  /** The way back and Escape; not given while there is none. */
  onCancel?(): void;
  /** The text of the way back. */
  back?: string;
}

const fade = leaving(150);

export function Confirm(props: ConfirmProps) {
  const { face, title, children, action, danger, unasked, early, busy, onConfirm, onCancel } = props;
  const { back = "取消" } = props;
  const takes = useLayer("question");
  useWayBack(() => onCancel?.());
  useFocusBack();
  const dialog = useRef<HTMLDivElement>(null);
  const cancel = useRef<HTMLButtonElement>(null);
  const confirm = useRef<HTMLButtonElement>(null);
  const dismiss = (wanted: boolean, details: AlertDialog.Root.ChangeEventDetails) => {
    if (wanted) return;
    if (takes(details) && onCancel) onCancel();
    else details.cancel();
  };
  return (
    <AlertDialog.Root open onOpenChange={dismiss}>
      <AlertDialog.Portal>
        <AlertDialog.Backdrop className={styles.dim} ref={fade} forceRender />
        <AlertDialog.Viewport className={styles.place} ref={fade} onMouseDown={keepFocus}>
          <AlertDialog.Popup
            className={styles.dialog}
            ref={dialog}
            aria-modal
            initialFocus={focusAtOnce(dialog, danger || unasked || busy || !action ? cancel : confirm)}
            finalFocus={false}
            aria-label={title === undefined ? action : undefined}
          >
            {face && <div className={styles.face}>{face}</div>}
            {title !== undefined && (
              <AlertDialog.Title className={styles.title}>{oneLine(title)}</AlertDialog.Title>
            )}
            {children && (
              <AlertDialog.Description className={styles.text} render={<div />}>
                {children}
              </AlertDialog.Description>
            )}
            <div className={styles.buttons}>
              <Button ref={cancel} disabled={!onCancel} onClick={onCancel}>
                {back}
              </Button>
              {action && (
                <Button
                  ref={confirm}
                  tone={danger ? "danger" : "main"}
                  disabled={busy}
                  early={early}
                  onClick={onConfirm}
                >
                  {action}
                </Button>
              )}
            </div>
          </AlertDialog.Popup>
        </AlertDialog.Viewport>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}
