import { type ReactNode, useState } from "react";
import { flushSync } from "react-dom";
import { headroom } from "./headroom.ts";
import { LazyToolbar } from "./LazyToolbar.tsx";
import styles from "./Seg.module.css";

interface SegProps {
  children: ReactNode;
  /** The tray beside the part; made when the part is first pointed at or reached by keyboard. */
  tools?(): ReactNode;
  /** Sits on the part's corner. */
  badge?: ReactNode;
  side?: "bot" | "user";
}

/** Where there is no room beside the part, the tray lies on its upper edge and reaches so many pixels above it. */
type TrayPlace = "beside" | number;

const trayWidth = 100;
/** So it covers neither the text of this part nor that of the one above. */
const highest = 15;

function placeIn(part: HTMLElement): TrayPlace {
  if (part.parentElement!.clientWidth - part.offsetWidth >= trayWidth) return "beside";
  return headroom(part, highest);
}

/** One part of a message. */
export function Seg({ children, tools, badge, side = "bot" }: SegProps) {
  const [place, setPlace] = useState<TrayPlace>();
  const beside = place === "beside";
  return (
    <div
      className={styles.seg}
      data-seg={side}
      data-under={(place !== undefined && !beside) || undefined}
      // Also where the part has come under a resting pointer, which enters nothing.
      onPointerOver={tools && (({ currentTarget }) => setPlace(placeIn(currentTarget)))}
    >
      {children}
      {badge}
      {tools && place !== undefined && (
        <div
          className={styles.side}
          data-place={beside ? "beside" : "over"}
          style={beside ? undefined : { top: -place }}
        >
          {tools()}
        </div>
      )}
      {tools && place === undefined && (
        <LazyToolbar
          label="这条消息的操作"
          open={(part) => {
            flushSync(() => setPlace(placeIn(part)));
            return part.querySelector(`.${styles.side} button`);
          }}
        />
      )}
    </div>
  );
}
