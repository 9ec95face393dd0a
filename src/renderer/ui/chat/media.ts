import { base64, fromBase64 } from "../../app/model/attachments.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { reactionKey } from "../../app/surroundings/reactions.ts";
import type { PageAccess } from "../kit/page.ts";
import { accessOf, assetsOf, shownBy } from "../message/access.ts";
import { drawable } from "../message/drawing.ts";
import { assetUrl, holdAsset } from "../message/media.ts";
import { pictureName } from "../message/names.ts";
import { type MediaItem, visualsOf } from "../message/visuals.ts";
import type { View, ViewState } from "./view.ts";

interface Gallery {
  items: MediaItem[];
  start: number;
  autoPlay: boolean;
}

/** What the viewer shows of what was opened; nothing for a file that isn't a picture. */
export function galleryOf(
  page: PageAccess,
  view: View,
  { media, file }: Pick<ViewState, "media" | "file">,
): Gallery | undefined {
  if (!media) {
    if (!file || !(file.video || pictureName(file.name))) return undefined;
    const { all, at } = file.among ?? { all: [file], at: 0 };
    return {
      items: all.map((one, index) => pictureOf(page, one, index)),
      start: at,
      autoPlay: file.video === true,
    };
  }
  const { chat, store } = view;
  const { line, at, autoPlay } = media;
  if (line.role === "user") {
    const items = visualsOf(page, chat, line, () => store.filesOnWay(chat, line.id));
    return { items, start: typeof at === "number" ? at : 0, autoPlay };
  }
  const { read, onSave } = accessOf(page, chat, line);
  const home = reactionKey(chat, line.id);
  const shown = assetsOf(line).filter(({ image, video }) => image || video);
  const items = shown.map(
    (asset, index): MediaItem => ({
      key: `${line.id}|${index}|${asset.name}`,
      name: asset.name,
      kind: asset.video ? "video" : "image",
      load: () => assetUrl(asset, home, read),
      hold: () => holdAsset(asset, home),
      save: () => onSave(asset),
    }),
  );
  return { items, start: typeof at === "number" ? at : Math.max(0, shown.indexOf(at)), autoPlay };
}

/** A picture or a video that came as a file to preview. */
const pictureOf = (
  { host }: Pick<PageAccess, "host">,
  { name, label = name, video, load, address, hold, save }: PreviewSource,
  index: number,
): MediaItem => ({
  key: `peek:${index}:${label}`,
  name,
  kind: video ? "video" : "image",
  ...(hold && { hold }),
  ...(address && { load: address }),
  ...(load &&
    !address && {
      async load() {
        const picture = drawable(name, fromBase64(await shownBy(host, name, await load())));
        return `data:${picture.type};base64,${base64(new Uint8Array(await picture.arrayBuffer()))}`;
      },
    }),
  ...(save && { save }),
});

/** What a question about a file quotes. */
export function quoteOf({
  name,
  label = name,
  rows,
}: Pick<PreviewSource, "name" | "label" | "rows">): string {
  if (rows) return `「${name}」`;
  return label === name ? `文件「${name}」` : `你工作区里的文件「${label}」`;
}
