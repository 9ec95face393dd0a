import { type ReactNode, useRef } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { Asset, PictureSize } from "../../app/model/lines.ts";
import { classes } from "../kit/classes.ts";
import { BlurHold, FadeImg } from "../kit/Picture.tsx";
import { pictureBox, stripWidth, tileWidth } from "./boxes.ts";
import { useInbound } from "./inbound.ts";
import { assetBox, mediaKey, type Read, useAssetUrl } from "./media.ts";
import styles from "./Picture.module.css";

export interface PictureCardProps {
  src: string;
  name: string;
  /** The picture's own size. */
  size?: PictureSize;
  /** Under which a tiny version is kept. */
  thumb?: string;
  onOpen(): void;
}

/** A picture that stands alone. */
export function PictureCard({ src, name, size, thumb, onOpen }: PictureCardProps) {
  const box = pictureBox(size);
  return (
    <button type="button" className={styles.card} aria-label={`看 ${name}`} data-media onClick={onOpen}>
      {box && thumb && <BlurHold className={styles.under} thumb={thumb} />}
      <FadeImg className={styles.picture} src={src} thumb={thumb} draggable={false} style={box} />
    </button>
  );
}

export interface PictureHoldProps {
  size?: PictureSize;
  thumb: string;
}

/** What keeps the place of a picture that is not here yet. */
export const PictureHold = ({ size, thumb }: PictureHoldProps) => (
  <BlurHold className={styles.hold} thumb={thumb} style={pictureBox(size) ?? { width: 160, height: 192 }} />
);

export interface StripPicture {
  /** Absent while the picture is on its way. */
  src?: string;
  name: string;
  size?: PictureSize;
  thumb?: string;
}

export interface PictureStripProps {
  items: readonly StripPicture[];
  onOpen(index: number): void;
}

const shown = 3;

/** Several pictures of a person's message; the third stands for those that don't fit. */
export function PictureStrip({ items, onOpen }: PictureStripProps) {
  const more = items.length - shown + 1;
  return (
    <div className={styles.strip}>
      {items.slice(0, shown).map(({ src, name, size, thumb }, index) => {
        const veiled = index === shown - 1 && more > 1;
        return (
          <button
            key={index}
            type="button"
            className={styles.tile}
            aria-label={veiled ? `还有 ${more} 张图` : `看 ${name}`}
            data-media
            data-loose={(src && !size) || undefined}
            style={src && !size ? undefined : { width: stripWidth(size) }}
            onClick={() => src && onOpen(index)}
          >
            {src ? (
              <FadeImg className={styles.filling} src={src} thumb={thumb} draggable={false} />
            ) : (
              <BlurHold className={styles.filling} thumb={thumb ?? ""} />
            )}
            {veiled && <span className={styles.veil}>+{more}</span>}
          </button>
        );
      })}
    </div>
  );
}

export interface InboundPicturesProps {
  host: Pick<Host, "inbound">;
  refs: readonly string[];
  names: readonly string[];
  sizes?: Readonly<Record<string, PictureSize>>;
  onOpen(index: number): void;
}

/** Pictures that the gateway keeps. */
export function InboundPictures({ host, refs, names, sizes, onOpen }: InboundPicturesProps) {
  const place = useRef<HTMLDivElement>(null);
  const addresses = useInbound(host, refs, place);
  const items = refs.map((ref, index) => ({
    src: addresses[index],
    name: names[index] ?? "图片",
    size: sizes?.[ref],
    thumb: ref,
  }));
  const [only] = items;
  let content = <PictureStrip items={items} onOpen={onOpen} />;
  if (items.length === 1 && only) {
    const { src } = only;
    content = src ? <PictureCard {...only} src={src} onOpen={() => onOpen(0)} /> : <PictureHold {...only} />;
  }
  return <div ref={place}>{content}</div>;
}

export interface BotPictureProps {
  asset: Asset;
  home?: string;
  read: Read;
  onOpen(): void;
}

/** One of several pictures of a Bot. */
export function BotTile({ asset, home, read, onOpen }: BotPictureProps) {
  const place = useRef<HTMLButtonElement>(null);
  const { src, failed } = useAssetUrl(asset, home, read, place);
  const { name } = asset;
  const thumb = mediaKey(asset, home);
  return (
    <button
      ref={place}
      type="button"
      className={styles.tile}
      aria-label={`看 ${name}`}
      title={name}
      data-media
      style={{ width: tileWidth(assetBox(asset)), height: 180 }}
      onClick={onOpen}
    >
      {src && <FadeImg className={styles.filling} src={src} thumb={thumb} draggable={false} />}
      {!src && !failed && <BlurHold className={styles.filling} thumb={thumb} />}
      {failed && <span className={styles.missing}>图片未取到</span>}
    </button>
  );
}

/** A Bot's only picture. */
export function BotPicture({
  asset,
  home,
  read,
  onOpen,
  fallback,
}: BotPictureProps & { fallback: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const { src, failed } = useAssetUrl(asset, home, read, place);
  const shared = { size: assetBox(asset), thumb: mediaKey(asset, home) };
  return (
    <div ref={place} className={classes(failed && styles.whole)}>
      {failed && fallback}
      {!failed && !src && <PictureHold {...shared} />}
      {src && <PictureCard src={src} name={asset.name} {...shared} onOpen={onOpen} />}
    </div>
  );
}
