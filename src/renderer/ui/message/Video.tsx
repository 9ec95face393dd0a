import { type ReactNode, useRef, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { Asset, PictureSize } from "../../app/model/lines.ts";
import { Icon } from "../kit/Icon.tsx";
import { shimmer } from "../kit/Skeleton.tsx";
import { clock, videoBox } from "./boxes.ts";
import { FileCard } from "./FileCard.tsx";
import { useInbound } from "./inbound.ts";
import { Medium } from "./Medium.tsx";
import { assetBox, type Read, useAssetUrl } from "./media.ts";
import styles from "./Video.module.css";

interface VideoTileProps {
  /** Absent while the video is on its way. */
  src?: string;
  name: string;
  size?: PictureSize;
  onOpen?(): void;
  /** This page can't play it. */
  onUnplayable?(): void;
}

/** Far behind the end of any video: going there makes a player find out how long it is. */
const beyond = 10_000_000;

/** The first frame of a video and how long it is. */
function VideoTile({ src, name, size, onOpen, onUnplayable }: VideoTileProps) {
  const [duration, setDuration] = useState(0);
  const [own, setOwn] = useState<PictureSize>();
  const probing = useRef(false);
  const box = videoBox(own ?? size);
  if (!src) return <div className={`${styles.tile} ${shimmer}`} style={box} aria-hidden="true" />;

  const measure = (video: HTMLVideoElement) => {
    if (Number.isFinite(video.duration) && video.duration > 0) setDuration(video.duration);
  };
  const toFirstFrame = (video: HTMLVideoElement) => {
    video.currentTime = Math.min(0.1, video.duration);
  };
  return (
    <Medium
      className={styles.tile}
      style={box}
      name={name}
      label={`播放 ${name}`}
      title={name}
      onOpen={onOpen}
    >
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: without controls it takes no focus */}
      <video
        src={src}
        muted
        preload="metadata"
        aria-hidden="true"
        onError={onUnplayable}
        onDurationChange={({ currentTarget }) => measure(currentTarget)}
        onLoadedMetadata={({ currentTarget: video }) => {
          const { videoWidth: width, videoHeight: height } = video;
          if (width && height) setOwn({ width, height });
          measure(video);
          if (Number.isFinite(video.duration)) {
            if (video.currentTime === 0) toFirstFrame(video);
          } else {
            probing.current = true;
            video.currentTime = beyond;
          }
        }}
        onTimeUpdate={({ currentTarget: video }) => {
          if (!probing.current || !Number.isFinite(video.duration)) return;
          probing.current = false;
          toFirstFrame(video);
        }}
      />
      {onOpen && (
        <span className={styles.play}>
          <Icon name="play" size={18} />
        </span>
      )}
      {duration > 0 && <span className={styles.clock}>{clock(duration)}</span>}
    </Medium>
  );
}

interface InboundVideoProps extends Omit<VideoTileProps, "src"> {
  host: Pick<Host, "inbound">;
  refName: string;
  /** In bytes, where this device sent it. */
  bytes?: number;
}

/** A video that the gateway keeps; one that it doesn't hand out is told by its name. */
export function InboundVideo({ host, refName, bytes, ...tile }: InboundVideoProps) {
  const place = useRef<HTMLDivElement>(null);
  const [missing, setMissing] = useState<string>();
  const [src] = useInbound(host, [refName], place, setMissing);
  return (
    <div ref={place}>
      {!src && missing === refName ? (
        <FileCard name={tile.name} size={bytes} />
      ) : (
        <VideoTile src={src} {...tile} />
      )}
    </div>
  );
}

interface BotMediumProps {
  asset: Asset;
  home?: string;
  read: Read;
  /** Stands in for what can't be had. */
  fallback: ReactNode;
}

export function BotVideo({ asset, home, read, fallback, onOpen }: BotMediumProps & { onOpen(): void }) {
  const place = useRef<HTMLDivElement>(null);
  const { src, failed } = useAssetUrl(asset, home, read, place);
  const [unplayable, setUnplayable] = useState(false);
  const { name } = asset;
  return (
    <div ref={place}>
      {failed || unplayable ? (
        fallback
      ) : (
        <VideoTile
          src={src}
          name={name}
          size={assetBox(asset)}
          onOpen={onOpen}
          onUnplayable={() => setUnplayable(true)}
        />
      )}
    </div>
  );
}

export function BotAudio({ asset, home, read, fallback }: BotMediumProps) {
  const place = useRef<HTMLDivElement>(null);
  const { src, failed } = useAssetUrl(asset, home, read, place);
  const [unplayable, setUnplayable] = useState(false);
  const { name } = asset;
  return (
    <div ref={place}>
      {failed || unplayable ? (
        fallback
      ) : (
        <div className={styles.audio}>
          <span title={name}>{name}</span>
          {src ? (
            // biome-ignore lint/a11y/useMediaCaption: nobody wrote any
            <audio
              src={src}
              controls
              preload="metadata"
              aria-label={name}
              onError={() => setUnplayable(true)}
            />
          ) : (
            <small>正在取…</small>
          )}
        </div>
      )}
    </div>
  );
}
