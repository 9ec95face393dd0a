import type { Host } from "../../../shared/channels.ts";
import { readable } from "../../app/model/text.ts";
import { type Message, shownIn } from "../../app/model/written.ts";
import type { Acting } from "../kit/acting.ts";
import type { MenuItem } from "../kit/Menu.tsx";
import type { FileBytes } from "./bytes.ts";

/** A file that came with a message. */
export interface MessageFile {
  image: boolean;
  read(): Promise<FileBytes>;
  save(): Promise<unknown>;
}

/** Not all of them can always be had. */
export type Items = (MenuItem | false)[];

const copy = (text: string) => navigator.clipboard.writeText(text).catch(() => {});

/** The ways to take a message's words elsewhere. */
export const copyItems = (line: Message): Items => [
  { icon: "copy", label: "复制", run: () => copy(shownIn(line)) },
  line.role === "bot" &&
    readable(line.text) !== line.text.trim() && {
      icon: "copy",
      label: "复制为 Markdown",
      run: () => copy(line.text),
    },
  { icon: "id", label: "复制消息 ID", run: () => copy(line.id) },
];

/** The same for its files; `pressed` is the picture that is meant. */
export function fileItems(
  host: Pick<Host, "copyImage">,
  act: Acting["act"],
  files: readonly MessageFile[],
  pressed = 0,
): Items {
  const pictures = files.filter(({ image }) => image);
  const picture = pictures[pressed] ?? pictures[0];
  const copyPicture = async () => host.copyImage((await picture!.read()).base64);
  const saveAll = async () => {
    for (const file of files) if ((await file.save()) === "canceled") return;
  };
  return [
    picture !== undefined && {
      icon: "image",
      label: "复制图片",
      run: () => void act("copy", copyPicture, undefined, "没复制成"),
    },
    files.length > 0 && {
      icon: "download",
      label: files.length > 1 ? "全部存下来" : "存下来",
      run: () => void act("save", saveAll, undefined, "没存成"),
    },
  ];
}

/** Groups one below the other, with a line between them. */
export const grouped = (groups: readonly Items[]): MenuItem[] =>
  groups
    .map((items) => items.filter((item) => item !== false))
    .filter((items) => items.length > 0)
    .flatMap((items, index): MenuItem[] => (index === 0 ? items : ["divider", ...items]));
