import { type MouseEvent, type ReactNode, type RefObject, useLayoutEffect } from "react";
import { createPortal } from "react-dom";
import type { Look } from "../../app/model/looks.ts";
import { useCovered } from "../kit/covered.ts";
import { useFocusBack } from "../kit/layers.ts";
import { toneStyle } from "../message/tone.ts";
import styles from "./MediaViewer.module.css";
import { useSideEdge } from "./useSideEdge.ts";

interface ViewerFrameProps {
  root: RefObject<HTMLDivElement | null>;
  look: Look;
  label: string;
  /** Whether the press in progress became a drag, which closes nothing; each press begins anew. */
  moved: RefObject<boolean>;
  onClose(): void;
  children: ReactNode;
}

/** Lies over the whole window beside the list, has the focus, and closes by a press on its ground. */
export function ViewerFrame({ root, look, label, moved, onClose, children }: ViewerFrameProps) {
  const edge = useSideEdge();
  useFocusBack();
  useCovered(behind);
  useLayoutEffect(() => root.current?.focus({ preventScroll: true }), [root]);

  const closeOnGround = (event: MouseEvent) => {
    const ground = event.target instanceof HTMLElement && event.target.dataset.ground !== undefined;
    if (ground && !event.altKey && !moved.current) onClose();
  };
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      ref={root}
      className={styles.viewer}
      style={{ ...toneStyle(look), left: edge }}
      role="dialog"
      aria-modal="true"
      aria-label={label}
      tabIndex={-1}
      data-ground
      onPointerDownCapture={() => {
        moved.current = false;
      }}
      onClick={closeOnGround}
      onContextMenu={(event) => {
        if (!(event.target as Element).closest("img, video, a, input, textarea")) event.preventDefault();
      }}
    >
      {children}
    </div>,
    document.body,
  );
}

/** The list beside the viewer stays in use. */
function behind(): Iterable<Element> {
  const list = document.querySelector("[data-list]");
  const all = list?.parentElement?.children ?? document.querySelectorAll("#root");
  return [...all].filter((element) => element !== list);
}
