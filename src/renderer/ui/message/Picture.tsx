/*
 * Draws the pictures of a chat, alone, in a strip or as tiles, from before their address is known
 * until they have loaded or failed. InboundPictures and the two Bot components get addresses from
 * a hook, to which they also pass a ref to the element that holds the place. While an address is
 * missing, a blurred hold fills that place; once it is there, Shown loads the image. An address
 * that can't be had and an image that won't load are separate failures: the Bot components handle
 * the first, Shown the second.
 */
import { type CSSProperties, type ReactNode, useRef, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { Asset, PictureSize } from "../../app/model/lines.ts";
import { classes } from "../kit/classes.ts";
import { BlurHold, FadeImg, type FadeImgProps } from "../kit/Picture.tsx";
import { useThumbs } from "../kit/page.ts";
import { pictureBox, stripWidth, tileWidth } from "./boxes.ts";
import { useInbound } from "./inbound.ts";
import { Medium } from "./Medium.tsx";
import { assetBox, mediaKey, type Read, useAssetUrl } from "./media.ts";
import styles from "./Picture.module.css";

const Missing = ({ style }: { style?: CSSProperties }) => (
  <span className={styles.missing} style={style}>
    图片未取到
  </span>
);

/** A picture that has come, or the word that nothing can be seen of it. */
function Shown(props: FadeImgProps) {
  const [broken, setBroken] = useState(false);
  // The notice takes over the picture's style, so a card keeps its box when loading fails.
  if (broken) return <Missing style={props.style} />;
  return <FadeImg {...props} draggable={false} onError={() => setBroken(true)} />;
}

interface PictureCardProps {
  src: string;
  name: string;
  /** The picture's own size. */
  size?: PictureSize;
  /** Under which a tiny version is kept. */
  thumb?: string;
  onOpen?(): void;
}

/** A picture that stands alone. */
export function PictureCard({ src, name, size, thumb, onOpen }: PictureCardProps) {
  const box = pictureBox(size);
  const { thumbOf } = useThumbs();
  // Decided at the first render and kept: the blur lies underneath only if the box is known and a
  // tiny version was already there by then. One that turns up later doesn't slip in beneath a
  // picture that is already showing.
  const [under] = useState(() => box && thumb && thumbOf(thumb) && thumb);
  // Only adds a class to the blur, which stays mounted under the loaded picture.
  const [loaded, setLoaded] = useState(false);
  return (
    <Medium className={styles.card} name={name} label={`看 ${name}`} onOpen={onOpen}>
      {under && <BlurHold className={classes(styles.under, loaded && styles.covered)} thumb={under} />}
      <Shown className={styles.picture} src={src} thumb={thumb} style={box} onLoad={() => setLoaded(true)} />
    </Medium>
  );
}

interface PictureHoldProps {
  size?: PictureSize;
  thumb: string;
}

/** What keeps the place of a picture that is not here yet. */
const PictureHold = ({ size, thumb }: PictureHoldProps) => (
  <BlurHold className={styles.hold} thumb={thumb} style={pictureBox(size) ?? { width: 160, height: 192 }} />
);

interface StripPicture {
  /** Absent while the picture is on its way. */
  src?: string;
  name: string;
  size?: PictureSize;
  thumb?: string;
}

interface PictureStripProps {
  items: readonly StripPicture[];
  /**
   * Gets the picture's index in items. Without it the strip draws all of them, as there is nowhere
   * to lead to for the rest.
   */
  onOpen?(index: number): void;
}

const shown = 3;

/** Several pictures of a person's message; the third stands for those that don't fit, where it leads to them. */
export function PictureStrip({ items, onOpen }: PictureStripProps) {
  // Counts the pictures that are not shown plainly, the veiled one included: 5 items give 5 - 3 +
  // 1 = 3, so two stand open and the third reads +3.
  const more = onOpen ? items.length - shown + 1 : 0;
  return (
    <div className={styles.strip} data-whole={!onOpen || undefined}>
      {(onOpen ? items.slice(0, shown) : items).map(({ src, name, size, thumb }, index) => {
        // Exactly 3 items give a count of 1, and the third then stays unveiled, since the veil
        // would cover the only picture it counts.
        const veiled = index === shown - 1 && more > 1;
        return (
          <Medium
            key={index}
            className={styles.tile}
            name={name}
            label={veiled ? `还有 ${more} 张图` : `看 ${name}`}
            aria-disabled={!src || undefined}
            data-loose={(src && !size) || undefined}
            style={src && !size ? undefined : { width: stripWidth(size) }}
            onOpen={onOpen && (() => src && onOpen(index))}
          >
            {src ? (
              <Shown className={styles.filling} src={src} thumb={thumb} />
            ) : (
              <BlurHold className={styles.filling} thumb={thumb ?? ""} />
            )}
            {veiled && <span className={styles.veil}>+{more}</span>}
          </Medium>
        );
      })}
    </div>
  );
}

interface InboundPicturesProps {
  host: Pick<Host, "inbound">;
  refs: readonly string[];
  /**
   * Matched to refs by index; it may be shorter.
   */
  names: readonly string[];
  /**
   * Looked up by the ref itself, not by index.
   */
  sizes?: Readonly<Record<string, PictureSize>>;
  onOpen?(index: number): void;
}

/** Pictures that the gateway keeps. */
export function InboundPictures({ host, refs, names, sizes, onOpen }: InboundPicturesProps) {
  const place = useRef<HTMLDivElement>(null);
  const addresses = useInbound(host, refs, place);
  // The refs lead: each gives one item, even while its address is undefined, so the indexes passed
  // to onOpen stay those of refs.
  const items = refs.map((ref, index) => ({
    src: addresses[index],
    name: names[index] ?? "图片",
    size: sizes?.[ref],
    thumb: ref,
  }));
  const [only] = items;
  let content = <PictureStrip items={items} onOpen={onOpen} />;
  // A lone picture gets a card in a box of its own, or a hold until its address is there. An empty
  // list stays with the strip, which then has no tiles.
  if (items.length === 1 && only) {
    // Taken out so that the check below narrows it to a string, which the card requires.
    const { src } = only;
    content = src ? (
      <PictureCard {...only} src={src} onOpen={onOpen && (() => onOpen(0))} />
    ) : (
      <PictureHold {...only} />
    );
  }
  // The wrapper is the same for a hold, a card and a strip, so the element behind the ref stays
  // put when one gives way to another.
  return <div ref={place}>{content}</div>;
}

interface BotPictureProps {
  asset: Asset;
  home?: string;
  read: Read;
  onOpen(): void;
}

/** One of several pictures of a Bot. */
export function BotTile({ asset, home, read, onOpen }: BotPictureProps) {
  // The button is there in every state, so the hook's ref has its element before there is an
  // address.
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
      {src && <Shown className={styles.filling} src={src} thumb={thumb} />}
      {!src && !failed && <BlurHold className={styles.filling} thumb={thumb} />}
      {failed && <Missing />}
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
  // Failing here brings the caller's fallback; an address whose image doesn't load ends in the
  // notice of Shown instead.
  const { src, failed } = useAssetUrl(asset, home, read, place);
  // The hold and the card get the same size and key, so where the size yields a box, the picture
  // takes up just the room its hold had.
  const shared = { size: assetBox(asset), thumb: mediaKey(asset, home) };
  return (
    <div ref={place} className={classes(failed && styles.whole)}>
      {failed && fallback}
      {!failed && !src && <PictureHold {...shared} />}
      {src && <PictureCard src={src} name={asset.name} {...shared} onOpen={onOpen} />}
    </div>
  );
}
