/*
 * Draws the bar that plays, seeks and sets the speed of a video. Playing, time and rate come from
 * the owner, and each press or drag only asks it for a change. The one state kept here is where
 * the speed menu is open.
 */
import { useState } from "react";
import { two } from "../../../shared/times.ts";
import { IconButton } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import styles from "./VideoControls.module.css";

interface VideoControlsProps {
  playing: boolean;
  /** In seconds. */
  time: number;
  /** In seconds, once it is known. */
  length?: number;
  rate: number;
  onToggle(): void;
  onSeek(time: number): void;
  onRate(rate: number): void;
}

/**
 * In the order of the menu, fastest at the top.
 */
const SPEEDS = [2, 1.5, 1, 0.5];

/** A time as in 0:05, 1:05 and 1:02:05. */
function clock(seconds: number): string {
  // NaN, endless and negative times count as 0. Rounding comes before the split, so 59.6 becomes
  // 60 and reads 1:00, not 0:60.
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.round(seconds) : 0;
  // 3725 seconds give 1 hour and 62 % 60 = 2 minutes; the 5 left over make 1:02:05.
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  return hours > 0 ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}

/** What stands under a video: play and pause, how far it is, and how fast it goes. */
export function VideoControls({ playing, time, length, rate, onToggle, onSeek, onRate }: VideoControlsProps) {
  // Where the menu opens; undefined while it is closed.
  const [menu, setMenu] = useState<Point>();
  // In percent, for the filled part of the slider: 30 of 120 seconds is 25. An unknown or zero
  // length gives 0 instead of a division by it, and a time past the end stops at 100.
  const done = length ? Math.min(100, (time / length) * 100) : 0;
  return (
    <>
      <div className={styles.controls}>
        <IconButton
          name={playing ? "pause" : "play"}
          label={playing ? "暂停视频" : "播放视频"}
          side="top"
          onClick={onToggle}
        />
        <input
          type="range"
          min={0}
          max={length ?? 0}
          step="any"
          value={length ? time : 0}
          aria-label="调整视频播放进度"
          aria-valuetext={`${clock(time)}，共 ${clock(length ?? 0)}`}
          style={{ "--done": `${done}%` } as object}
          onChange={({ target }) => onSeek(target.valueAsNumber)}
        />
        <span className={styles.time}>{length ? `-${clock(length - time)}` : clock(time)}</span>
        <button
          type="button"
          className={styles.speed}
          aria-label={`播放速度 ${rate}x`}
          aria-haspopup="menu"
          aria-expanded={menu !== undefined}
          onClick={({ currentTarget }) => {
            // The button's top right corner in the window, from which the menu opens upward,
            // aligned at its end.
            const { right, top } = currentTarget.getBoundingClientRect();
            setMenu({ x: right, y: top });
          }}
        >
          {rate}×
        </button>
      </div>
      {menu && (
        <PopMenu
          at={menu}
          side="top"
          align="end"
          label="播放速度"
          items={SPEEDS.map((speed) => ({
            label: `${speed}×`,
            ...(speed === rate && { icon: "check" as const }),
            run: () => onRate(speed),
          }))}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}
