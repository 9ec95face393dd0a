import { type PointerEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import type { Size } from "../kit/size.ts";
import styles from "./MediaViewer.module.css";
import type { ViewState } from "./zoom.ts";

/** How long a changed view holds the picture as it was drawn; then it is drawn sharp. */
const settles = 180;

interface PictureProps {
  src: string;
  name: string;
  /** Its size on the stage before any zoom, once it is known. */
  size?: Size;
  view: ViewState;
  /** The tool that presses on it are for. */
  tool?: "pen" | "comment";
  /** The marks over it. */
  children?: ReactNode;
  onSize(natural: Size): void;
  onProblem(): void;
  onClick(event: React.MouseEvent): void;
  onPointerDown(event: PointerEvent): void;
  onPointerMove(event: PointerEvent): void;
  onPointerUp(event: PointerEvent): void;
  onPointerCancel(event: PointerEvent): void;
}

/** A picture on the stage. */
export function Picture({ src, name, size, view, tool, children, onSize, onProblem, ...on }: PictureProps) {
  const box = useRef<HTMLDivElement>(null);
  const { scale, x, y, phase } = view;

  // A large picture takes long to draw, so while the view changes its last drawing is moved and stretched.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the view begins anew
  useLayoutEffect(() => {
    const { style } = box.current!;
    style.willChange = "transform";
    const timer = setTimeout(() => {
      style.willChange = "";
    }, settles);
    return () => clearTimeout(timer);
  }, [scale, x, y]);

  return (
    <div
      ref={box}
      className={styles.picture}
      data-phase={phase}
      data-tool={tool}
      data-zoomed={scale > 1 || undefined}
      style={{ ...size, transform: scale > 1 ? `translate(${x}px, ${y}px) scale(${scale})` : undefined }}
      {...on}
    >
      <img
        src={src}
        alt={name}
        draggable={false}
        onError={onProblem}
        onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
          onSize({ width: naturalWidth, height: naturalHeight })
        }
      />
      {size && children}
    </div>
  );
}
