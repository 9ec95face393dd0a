/*
 * Shows a row of thumbnails and reports the position of the one that is pressed. It keeps no
 * choice of its own: the index comes in as a prop, and the thumbnail that becomes current scrolls
 * itself into view.
 */
import { useEffect, useRef } from "react";
import { Icon } from "../kit/Icon.tsx";
import type { MediaItem } from "../message/visuals.ts";
import styles from "./Strip.module.css";

interface ThumbProps {
  item: MediaItem;
  src?: string;
  current: boolean;
  /** It has marks that were not sent. */
  marked: boolean;
  onOpen(): void;
}

/** An item by its small picture. */
function Thumb({ item, src, current, marked, onOpen }: ThumbProps) {
  const place = useRef<HTMLButtonElement>(null);
  // Runs on mounting and when current changes, so only the newly current thumbnail moves the
  // strip. "nearest" avoids scrolling up or down when it is already visible in that direction.
  useEffect(() => {
    if (current) place.current?.scrollIntoView({ behavior: "smooth", inline: "center", block: "nearest" });
  }, [current]);
  // A video has no small picture, so a muted video element that loads just its metadata stands in,
  // with a play sign over it. Without an address the button is still there and can be pressed.
  const video = item.kind === "video";
  return (
    <button
      ref={place}
      type="button"
      className={styles.thumb}
      aria-current={current || undefined}
      aria-label={`看 ${item.name}${marked ? "（有没发的标注）" : ""}`}
      onClick={onOpen}
    >
      {src && !video && <img src={src} alt="" decoding="async" draggable={false} />}
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: without controls it takes no focus */}
      {src && video && <video src={src} muted preload="metadata" aria-hidden="true" />}
      {video && (
        <span className={styles.play}>
          <Icon name="play" size={14} />
        </span>
      )}
      {marked && <i className={styles.dot} />}
    </button>
  );
}

interface StripProps {
  items: readonly MediaItem[];
  index: number;
  /**
   * In the order of items and matched by position; undefined where there is no address yet.
   */
  sources: readonly (string | undefined)[];
  marked: readonly boolean[];
  onGo(index: number): void;
}

/** All items by their small pictures. */
export const Strip = ({ items, index, sources, marked, onGo }: StripProps) => (
  <div className={styles.strip} data-strip>
    {items.map((item, at) => (
      <Thumb
        key={item.key}
        item={item}
        src={sources[at]}
        current={at === index}
        marked={marked[at] ?? false}
        onOpen={() => onGo(at)}
      />
    ))}
  </div>
);
