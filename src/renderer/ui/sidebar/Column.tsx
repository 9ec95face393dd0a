import { type ReactNode, useState } from "react";
import { useStore } from "../../app/store/store.ts";
import { Edge } from "../kit/Edge.tsx";
import { keyStep, railWidth, sidebarWidth } from "../kit/pane.tsx";
import styles from "./Column.module.css";

const narrowest = 240;
const widest = 400;
const foldsBelow = 210;
const unfoldsFrom = 220;

const clamp = (width: number): number => Math.min(widest, Math.max(narrowest, width));

/** What a key on the edge makes of the width; the rail counts as a width. */
function keyed(key: string, width: number): number | undefined {
  if (key === "Home") return railWidth;
  if (key === "End") return widest;
  if (key === "ArrowRight") return width < narrowest ? narrowest : width + keyStep;
  if (key === "ArrowLeft") return width <= narrowest ? railWidth : Math.max(narrowest, width - keyStep);
  return undefined;
}

interface ColumnProps {
  /** Only faces stand in it. */
  compact: boolean;
  /** It fills the window. */
  narrow: boolean;
  children: ReactNode;
}

/** The sidebar's column, as wide as the person drags its edge. */
export function Column({ compact, narrow, children }: ColumnProps) {
  const [kept, store] = useStore(({ prefs }) => sidebarWidth({ ...prefs, compact: false }));
  const [dragged, setDragged] = useState<number>();
  const width = compact ? railWidth : (dragged ?? clamp(kept));
  const style = narrow ? undefined : { width };

  /** Folds or unfolds the column as it is dragged; answers which. */
  const fold = (asked: number): boolean => {
    const folded = asked < (compact ? unfoldsFrom : foldsBelow);
    if (folded !== compact) store.setPrefs({ compact: folded });
    return folded;
  };

  const onKey = (key: string) => {
    const next = keyed(key, width);
    if (next === undefined) return false;
    store.setPrefs(next === railWidth ? { compact: true } : { compact: false, sideWidth: clamp(next) });
    return true;
  };

  return (
    <div className={styles.column} style={style} data-dragging={dragged === undefined ? undefined : ""}>
      <div className={styles.clip}>
        <div className={styles.content} style={style}>
          {children}
        </div>
      </div>
      {!narrow && (
        <Edge
          className={styles.edge}
          label="调整侧栏宽度"
          width={width}
          least={railWidth}
          most={widest}
          of="left"
          onDrag={(asked) => {
            if (asked !== undefined) fold(asked);
            setDragged(asked === undefined ? asked : clamp(asked));
          }}
          onDrop={(asked) => {
            if (!fold(asked)) store.setPrefs({ sideWidth: clamp(asked) });
          }}
          onKey={onKey}
          onReset={() => store.setPrefs({ sideWidth: undefined, compact: false })}
        />
      )}
    </div>
  );
}
