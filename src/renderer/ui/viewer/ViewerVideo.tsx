import { type RefObject, useEffect, useRef, useState } from "react";
import { IconButton } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import type { Size } from "../kit/size.ts";
import styles from "./ViewerVideo.module.css";
import { aside } from "./zoom.ts";

export interface ViewerVideoProps {
  src: string;
  /** The video's name for a screen reader. */
  label: string;
  autoPlay: boolean;
  /** Holds the player's own way to play and pause as long as it is on the screen. */
  toggleRef: RefObject<(() => void) | null>;
  /** The room on the stage, once it is known. */
  box?: Size;
  onProblem(): void;
}

const SPEEDS = [2, 1.5, 1, 0.5];

/** Far behind the end of any video: going there makes a player find out how long it is. */
const beyond = 10_000_000;

/** A time as in 0:05, 1:05 and 1:02:05. */
export function clock(seconds: number): string {
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.round(seconds) : 0;
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  const two = (part: number) => String(part).padStart(2, "0");
  return hours > 0 ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}

/** Plays a video on the viewer's stage. */
export function ViewerVideo({ src, label, autoPlay, toggleRef, box, onProblem }: ViewerVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  const probing = useRef(false);
  const [playing, setPlaying] = useState(false);
  const [time, setTime] = useState(0);
  const [length, setLength] = useState<number>();
  const [rate, setRate] = useState(1);
  const [natural, setNatural] = useState<Size>();
  const [menu, setMenu] = useState<Point>();

  const play = () => void player.current?.play().catch(() => {});
  const toggle = () => {
    const video = player.current;
    if (video?.paused || video?.ended) play();
    else video?.pause();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: each address starts once
  useEffect(() => {
    const video = player.current;
    if (autoPlay) play();
    return () => video?.pause();
  }, [src]);
  useEffect(() => {
    toggleRef.current = toggle;
    return () => {
      if (toggleRef.current === toggle) toggleRef.current = null;
    };
  });

  const measure = (video: HTMLVideoElement) =>
    setLength(Number.isFinite(video.duration) && video.duration > 0 ? video.duration : undefined);

  /** A file that doesn't state its length tells it at its end. */
  const probe = (video: HTMLVideoElement) => {
    probing.current = true;
    video.pause();
    video.currentTime = beyond;
  };

  const follow = (video: HTMLVideoElement) => {
    if (!probing.current) return setTime(video.currentTime);
    if (!Number.isFinite(video.duration)) return;
    probing.current = false;
    measure(video);
    video.currentTime = 0;
    if (autoPlay) play();
  };

  const choose = (speed: number) => {
    setRate(speed);
    if (player.current) player.current.defaultPlaybackRate = player.current.playbackRate = speed;
  };

  const done = length ? Math.min(100, (time / length) * 100) : 0;
  const room = box && { width: box.width - 2 * aside(box.width), height: box.height - 60 };
  const fits = natural && room && Math.min(1, room.width / natural.width, room.height / natural.height);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: presses here are none on the ground
    <div className={styles.player} onClick={(event) => event.stopPropagation()}>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody has written any */}
      <video
        ref={player}
        src={src}
        aria-label={label}
        preload="metadata"
        playsInline
        style={
          fits
            ? { width: natural.width * fits, height: natural.height * fits }
            : { maxWidth: room?.width, maxHeight: room?.height }
        }
        onClick={toggle}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => setPlaying(false)}
        onError={onProblem}
        onTimeUpdate={({ currentTarget }) => follow(currentTarget)}
        onDurationChange={({ currentTarget }) => measure(currentTarget)}
        onLoadedMetadata={({ currentTarget: video }) => {
          if (video.videoWidth) setNatural({ width: video.videoWidth, height: video.videoHeight });
          if (video.duration === Number.POSITIVE_INFINITY) probe(video);
          else measure(video);
        }}
      />
      <div className={styles.controls}>
        <IconButton
          name={playing ? "pause" : "play"}
          label={playing ? "暂停视频" : "播放视频"}
          side="top"
          onClick={toggle}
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
          onChange={({ target }) => {
            setTime(target.valueAsNumber);
            if (player.current) player.current.currentTime = target.valueAsNumber;
          }}
        />
        <span className={styles.time}>{length ? `-${clock(length - time)}` : clock(time)}</span>
        <button
          type="button"
          className={styles.speed}
          aria-label={`播放速度 ${rate}x`}
          aria-haspopup="menu"
          aria-expanded={menu !== undefined}
          onClick={({ currentTarget }) => {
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
            run: () => choose(speed),
          }))}
          onClose={() => setMenu(undefined)}
        />
      )}
    </div>
  );
}
