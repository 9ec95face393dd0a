import type { Attachment, SentItem } from "../../app/model/attachments.ts";
import type { PictureSize, UserLine } from "../../app/model/lines.ts";
import type { PageAccess } from "../kit/page.ts";
import { dataBase64, type FileBytes, fileOf } from "./bytes.ts";
import { holdInbound, loadInbound } from "./inbound.ts";
import { imageName, inboundImage, inboundName, inboundVideo, mimeOf } from "./names.ts";

/** A picture or video as the viewer takes it. */
export interface MediaItem {
  key: string;
  name: string;
  kind: "image" | "video";
  /** An address that shows it at once. */
  src?: string;
  /** Brings the address of the whole file, where there is more than `src` or none. */
  load?(): Promise<string>;
  /** Keeps that address until the answer is called: the message may leave the view meanwhile. */
  hold?(): () => void;
  /** The whole file, for copying and forwarding, under a name that fits its bytes. */
  file?(): Promise<FileBytes>;
  save?(): Promise<unknown>;
}

/** A file of a person's line, with what this device remembers of sending it. */
export interface SentFile {
  name: string;
  /** In bytes. */
  size?: number;
  image: boolean;
  /** The data address of a small picture. */
  preview?: string;
  text?: string;
  box?: PictureSize;
  /** Under which the gateway keeps it. */
  ref?: string;
}

const anyPicture = "图片";

/** Gateways keep uploaded files under names without blanks. */
export const kept = (name: string): string => name.replace(/\s+/g, "_");

/** Matches the listed names with what was sent; each sent file serves one name. */
export function attachmentsOf(names: readonly string[], sent: readonly SentItem[] = []): SentFile[] {
  const pool = [...sent];
  return names.map((name) => {
    const at = pool.findIndex((item) => (name === anyPicture ? item.image : kept(item.name) === kept(name)));
    const [item] = at < 0 ? [] : pool.splice(at, 1);
    if (!item) return { name, image: name === anyPicture || imageName(name) };
    const { size, image, preview, text, width, height } = item;
    return {
      name: item.name,
      size,
      image,
      preview,
      text,
      box: width && height ? { width, height } : undefined,
    };
  });
}

interface SentPicture {
  name: string;
  src: string;
  size?: PictureSize;
  /** Under which the gateway keeps the whole picture. */
  ref?: string;
}

interface UserParts {
  /** Pictures that this device has small versions of. */
  pictures: SentPicture[];
  /** Without any: references to the gateway's, and the names that the line lists for them. */
  remote: string[];
  names: string[];
  videos: string[];
  /** What is neither. */
  files: SentFile[];
}

/** What a person's line shows besides its text. */
export function partsOf(
  { files: names, inbound = [], sizes }: UserLine,
  sent?: readonly SentItem[],
): UserParts {
  const files = attachmentsOf(names, names.length > 0 ? sent : undefined);
  const refs = inbound.filter(inboundImage);
  const images = files.filter(({ image }) => image);
  const pictures = images.flatMap(({ name, preview, box }, index): SentPicture[] => {
    const ref = refs.length === images.length ? refs[index] : undefined;
    return preview ? [{ name, src: preview, size: box ?? ((ref && sizes?.[ref]) || undefined), ref }] : [];
  });
  const remote = pictures.length > 0 ? [] : refs;
  const videos = inbound.filter(inboundVideo);
  const filmed = new Set(videos.map((ref) => kept(inboundName(ref))));
  const others = inbound.filter((ref) => !inboundImage(ref) && !inboundVideo(ref));
  const withRef = (file: SentFile): SentFile => {
    const at = others.findIndex((ref) => kept(inboundName(ref)) === kept(file.name));
    const [ref] = at < 0 ? [] : others.splice(at, 1);
    return ref ? { ...file, ref } : file;
  };
  // The gateway names files that were uploaded before those that went along.
  const place = ({ name }: SentFile) => sent?.findIndex((item) => item.name === name) ?? 0;
  return {
    pictures,
    remote,
    names: images.map(({ name }) => name),
    videos,
    files: files
      .filter(
        ({ name, image, preview }) => !(image && (preview || remote.length > 0)) && !filmed.has(kept(name)),
      )
      .map(withRef)
      .sort((one, other) => place(one) - place(other)),
  };
}

/**
 * The pictures and videos of a person's line, in the order of its body. `onWay` are the files of the message while
 * it has not arrived.
 */
export function visualsOf(
  { host, sent }: Pick<PageAccess, "host" | "sent">,
  chat: string,
  line: UserLine,
  onWay: () => readonly Attachment[],
): MediaItem[] {
  const { pictures, remote, names, videos } = partsOf(line, sent.of(chat, line));

  const item = (key: string, kind: MediaItem["kind"], name: string, bytes: () => Promise<string>) => {
    const file = async () => fileOf(name, await bytes(), mimeOf(name));
    return {
      key: `${line.id}|${key}`,
      name,
      kind,
      file,
      async save() {
        const { name: own, base64 } = await file();
        return host.saveBytes(own, base64);
      },
    };
  };
  const whole = (key: string, kind: MediaItem["kind"], name: string, ref: string): MediaItem => ({
    ...item(key, kind, name, () => host.inbound(ref)),
    load: () => loadInbound(host, ref),
    hold: () => holdInbound(ref),
  });
  /** The gateway has the whole picture, or else the message that is on its way. */
  const small = (key: string, { name, src, ref }: SentPicture): MediaItem => {
    const own = async () =>
      onWay().find((file) => file.type === "image" && file.name === name)?.content || dataBase64(src);
    if (!ref) return { ...item(key, "image", name, own), src };
    return {
      ...item(key, "image", name, () => host.inbound(ref).catch(own)),
      load: () => loadInbound(host, ref).catch(() => src),
    };
  };

  return [
    ...pictures.map((picture, index) => small(`p${index}`, picture)),
    ...remote.map((ref, index) => {
      const name = names[index] ?? "";
      return whole(`r${index}`, "image", imageName(name) ? name : inboundName(ref), ref);
    }),
    ...videos.map((ref, index) => whole(`v${index}`, "video", inboundName(ref), ref)),
  ];
}
