import { type RefObject, useEffect, useState } from "react";
import { fromBase64 } from "../../app/model/attachments.ts";
import type { Asset, PictureSize } from "../../app/model/lines.ts";
import { gatewayAddresses, gatewayBack } from "../../app/surroundings/gateway.ts";
import { drawable } from "./drawing.ts";
import { whenNear } from "./markdown/near.ts";
import { audioName } from "./names.ts";

export type Read = (asset: Asset) => Promise<string>;

const addresses = gatewayAddresses();

/** What a file and its small picture are known by: names alone come again in every chat. */
export const mediaKey = ({ artifactId, name }: Asset, home = ""): string =>
  artifactId ? `${artifactId}|${name}` : `${home}|${name}`;

/** The address of a file's bytes in this page; the file is read once, however many ask. */
export const assetUrl = (asset: Asset, home: string | undefined, read: Read): Promise<string> =>
  addresses.load(
    mediaKey(asset, home),
    async () => drawable(asset.name, fromBase64(await read(asset))),
    asset.video || audioName(asset.name) ? undefined : decoded,
  );

/** Keeps that address, once it is there, until the answer is called. */
export const holdAsset = (asset: Asset, home?: string): (() => void) =>
  addresses.hold([mediaKey(asset, home)]);

/** The bytes are here, and no browser makes a picture of them. */
export const isUndrawable = (error: unknown): boolean =>
  error instanceof DOMException && error.name === "EncodingError";

async function decoded(address: string): Promise<void> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
}

const tries = 6;

/** The host hands out nothing larger, in bytes. */
const mostShown = 20 * 1024 * 1024;

interface Loading {
  src?: string;
  /** Every try has failed, or there was no use in one. */
  failed: boolean;
}

/** The file's address once it is there, asked for as soon as the place where it belongs is near the view. */
export function useAssetUrl(
  asset: Asset,
  home: string | undefined,
  read: Read,
  place: RefObject<Element | null>,
): Loading {
  const key = mediaKey(asset, home);
  const [failed, setFailed] = useState<string>();
  const [, redraw] = useState(0);
  const src = addresses.of(key);
  const tooLarge = (asset.size ?? 0) > mostShown;
  useEffect(() => addresses.hold([key]), [key]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells which file it is, and how it is read
  useEffect(() => {
    setFailed(undefined);
    if (addresses.of(key) || !place.current || tooLarge) return;
    let gone = false;
    let timer: ReturnType<typeof setTimeout>;
    const attempt = (count: number) => {
      assetUrl(asset, home, read).then(
        () => !gone && redraw((times) => times + 1),
        (error) => {
          if (gone) return;
          if (count === tries || isUndrawable(error)) setFailed(key);
          else timer = setTimeout(attempt, 1000 * 2 ** (count - 1), count + 1);
        },
      );
    };
    let stop = whenNear(place.current, () => attempt(1));
    const endRetries = gatewayBack.subscribe(() => {
      if (addresses.of(key) || !place.current) return;
      stop();
      clearTimeout(timer);
      setFailed(undefined);
      stop = whenNear(place.current, () => attempt(1));
    });
    return () => {
      gone = true;
      stop();
      endRetries();
      clearTimeout(timer);
    };
  }, [key]);
  return { src, failed: !src && (tooLarge || failed === key) };
}

export const assetBox = ({ width, height }: Asset): PictureSize | undefined =>
  width && height ? { width, height } : undefined;
