import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from "react";
import type { Prefs } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import styles from "./Column.module.css";

export const railWidth = 94;
const usual = 264;
const narrowest = 240;
const widest = 400;
const foldsBelow = 210;
const unfoldsFrom = 220;
const keyStep = 16;

const clamp = (width: number): number => Math.min(widest, Math.max(narrowest, width));

/** What a key on the handle makes of the width; the rail counts as a width. */
function keyed(key: string, width: number): number | undefined {
  if (key === "Home") return railWidth;
  if (key === "End") return widest;
  if (key === "ArrowRight") return width < narrowest ? narrowest : width + keyStep;
  if (key === "ArrowLeft") return width <= narrowest ? railWidth : Math.max(narrowest, width - keyStep);
  return undefined;
}

/** The sidebar's column, as wide as the person drags its edge. */
export function Column({ children }: { children: ReactNode }) {
  const [{ compact, sideWidth = usual }, store] = useStore(
    ({ prefs }): Partial<Prefs> => ({
      compact: prefs.compact,
      sideWidth: prefs.sideWidth,
    }),
  );
  const [dragged, setDragged] = useState<number>();
  const start = useRef({ x: 0, width: 0 });

  const full = dragged ?? clamp(sideWidth);
  const width = compact ? railWidth : full;
  const rawAt = (event: PointerEvent) => start.current.width + event.clientX - start.current.x;

  const follow = (event: PointerEvent): boolean => {
    const raw = rawAt(event);
    const folded = compact ? raw < unfoldsFrom : raw < foldsBelow;
    if (folded !== compact) store.setPrefs({ compact: folded });
    return folded;
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const next = keyed(event.key, width);
    if (next === undefined) return;
    event.preventDefault();
    store.setPrefs(next === railWidth ? { compact: true } : { compact: false, sideWidth: clamp(next) });
  };

  return (
    <div className={styles.column} style={{ width }} data-dragging={dragged === undefined ? undefined : ""}>
      <div className={styles.clip}>
        <div className={styles.content} style={{ width }}>
          {children}
        </div>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a separator that moves is no line between paragraphs */}
      <div
        className={styles.edge}
        role="separator"
        aria-orientation="vertical"
        aria-label="调整侧栏宽度"
        aria-valuemin={railWidth}
        aria-valuemax={widest}
        aria-valuenow={Math.round(width)}
        title="拖动调整宽度，双击恢复默认"
        tabIndex={0}
        onKeyDown={onKeyDown}
        onDoubleClick={() => store.setPrefs({ sideWidth: undefined, compact: false })}
        onPointerDown={(event) => {
          if (event.button !== 0) return;
          event.preventDefault();
          event.currentTarget.setPointerCapture(event.pointerId);
          start.current = { x: event.clientX, width };
          setDragged(full);
        }}
        onPointerMove={(event) => {
          if (dragged === undefined || event.clientX === start.current.x) return;
          if (!follow(event)) setDragged(clamp(rawAt(event)));
        }}
        onPointerUp={(event) => {
          if (dragged === undefined) return;
          setDragged(undefined);
          if (event.clientX === start.current.x) return;
          if (!follow(event)) store.setPrefs({ sideWidth: clamp(rawAt(event)) });
        }}
        onPointerCancel={() => setDragged(undefined)}
      />
    </div>
  );
}
