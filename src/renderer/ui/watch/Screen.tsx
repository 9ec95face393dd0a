import { type MouseEvent, useRef, useState, type WheelEvent } from "react";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Walker } from "../kit/Walker.tsx";
import { contentPoint } from "./elements.ts";
import styles from "./Screen.module.css";
import type { WatchSession } from "./session.ts";
import { useWatched } from "./useSession.ts";

interface ScreenProps {
  session: WatchSession;
  bot: string;
  /** The Bot acts there now. */
  busy: boolean;
  /** The person pressed the page with a mouse, and may go on with the keys. */
  onPressed(): void;
  onRetry(): void;
}

const wheelRests = 450;

/** The live picture of the Bot's browser; a press on it is a press on the page while the person steers. */
export function Screen({ session, bot, busy, onPressed, onRetry }: ScreenProps) {
  const frame = useWatched(session, "frame");
  const phase = useWatched(session, "phase");
  const reason = useWatched(session, "reason");
  const control = useWatched(session, "control");
  const [ripple, setRipple] = useState<{ x: number; y: number; count: number }>();
  const turned = useRef(Number.NEGATIVE_INFINITY);
  const mine = control === "mine";
  /** Where the picture stands still nobody sees what a press does. */
  const steers = mine && phase === "live";

  const press = ({ clientX, clientY, currentTarget, nativeEvent }: MouseEvent<HTMLImageElement>) => {
    if (!steers) return;
    if (nativeEvent instanceof PointerEvent && nativeEvent.pointerType === "mouse") onPressed();
    const box = currentTarget.getBoundingClientRect();
    // A picture that was overtaken by the next has no size.
    const { naturalWidth: width, naturalHeight: height } = currentTarget;
    const picture = session.snapshot().css ?? { width, height };
    const point = contentPoint({ x: clientX, y: clientY }, box, picture);
    if (!point) return;
    setRipple((last) => ({ x: clientX - box.x, y: clientY - box.y, count: (last?.count ?? 0) + 1 }));
    void session.click(point.fx, point.fy);
  };

  const turn = ({ deltaY, timeStamp }: WheelEvent) => {
    if (!steers || timeStamp - turned.current < wheelRests) return;
    turned.current = timeStamp;
    void session.press(deltaY > 0 ? "PageDown" : "PageUp");
  };

  return (
    <div className={styles.area} data-outline={mine ? "mine" : (busy && frame && "busy") || undefined}>
      {frame && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the field below types and presses keys there
        <img
          className={styles.picture}
          src={frame}
          alt="它的浏览器画面"
          draggable={false}
          data-dim={phase === "ended" || undefined}
          data-mine={mine || undefined}
          onClick={press}
          onWheel={turn}
        />
      )}
      {ripple && <i key={ripple.count} className={styles.ripple} style={{ left: ripple.x, top: ripple.y }} />}
      {phase === "ended" ? (
        <div className={styles.cover}>
          <Icon name="monitor" size={28} />
          <b>看不到画面</b>
          <p>{reason || "画面断了"}</p>
          <Button onClick={onRetry}>再试一次</Button>
        </div>
      ) : frame ? (
        <p className={styles.badge} data-mine={mine || undefined} role="status">
          {phase !== "live"
            ? "画面断了一下，正在重连…"
            : mine
              ? `你在操作，${bot} 先停手 · 5 分钟不动自动交还`
              : control === "other" && "另一台设备在操作"}
        </p>
      ) : (
        <div className={styles.cover}>
          <Walker size={32} />
          <p>{phase === "live" ? "等第一帧画面…" : `正在连上 ${bot} 的电脑…`}</p>
        </div>
      )}
    </div>
  );
}
