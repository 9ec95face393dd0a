import { type RefObject, useEffect, useRef, useState } from "react";
import type { Size } from "../kit/size.ts";
import { VideoControls } from "./VideoControls.tsx";
import styles from "./ViewerVideo.module.css";
import { aside } from "./zoom.ts";

interface ViewerVideoProps {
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

/** Far behind the end of any video: going there makes a player find out how long it is. */
const beyond = 10_000_000;

/** Plays a video on the viewer's stage. */
export function ViewerVideo({ src, label, autoPlay, toggleRef, box, onProblem }: ViewerVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  const probing = useRef(false);
  const [playing, setPlaying] = useState(false);
  const [time, setTime] = useState(0);
  const [length, setLength] = useState<number>();
  const [rate, setRate] = useState(1);
  const [natural, setNatural] = useState<Size>();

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

  const seek = (to: number) => {
    setTime(to);
    if (player.current) player.current.currentTime = to;
  };
  const choose = (speed: number) => {
    setRate(speed);
    if (player.current) player.current.defaultPlaybackRate = player.current.playbackRate = speed;
  };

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
      <VideoControls
        playing={playing}
        time={time}
        length={length}
        rate={rate}
        onToggle={toggle}
        onSeek={seek}
        onRate={choose}
      />
    </div>
  );
}
