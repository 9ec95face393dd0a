import type { ReactNode } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { UserLine } from "../../app/model/lines.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { usePage, useSource } from "../kit/page.ts";
import { FileCard } from "./FileCard.tsx";
import { inboundName, previewable } from "./names.ts";
import { InboundPictures, PictureCard, PictureStrip } from "./Picture.tsx";
import { Seg } from "./Seg.tsx";
import styles from "./UserBody.module.css";
import { UserText } from "./UserText.tsx";
import { InboundVideo } from "./Video.tsx";
import { kept, partsOf, type SentFile } from "./visuals.ts";
import { isWide } from "./wide.ts";

interface UserBodyProps {
  chat: string;
  line: UserLine;
  /** Opens the viewer on the line's `visualsOf` at this one. */
  onMedia?(index: number, play: boolean): void;
  /** Opens the preview of a file that can be read. */
  onOpen?(source: PreviewSource): void;
  /** The tray, by what it copies; asked for when it is to be seen. */
  tools?(copy: string): ReactNode;
  /** Sits on the last part. */
  badge?: ReactNode;
}

interface Part {
  key: string;
  /** The tray may stand here where there is no text. */
  tray: boolean;
  content: ReactNode;
}

/** A file to read: its text where this device remembers it, else what the gateway keeps. */
function sourceOf(host: Host, { name, text, ref }: SentFile): PreviewSource | undefined {
  if (text !== undefined) return { name, text };
  if (!ref || !previewable(name)) return undefined;
  const load = () =>
    host.inbound(ref).catch((error) => {
      // Most of what is brought in this way are pictures.
      throw String(error).includes("图片太大") ? new Error("文件太大，在这里打不开") : error;
    });
  return { name, load, save: async () => host.saveBytes(name, await load()) };
}

/** What the person sent: pictures, videos, files and the text, from top to bottom. */
export function UserBody({ chat, line, onMedia, onOpen, tools, badge }: UserBodyProps) {
  const { host, sent } = usePage();
  useSource(sent);
  const { text, sizes } = line;
  /** Where nothing shows them larger, they open nothing. */
  const opens = (index: number, play = false) => onMedia && (() => onMedia(index, play));
  const openAt = onMedia && ((index: number) => onMedia(index, false));
  const items = sent.of(chat, line);
  const { pictures, remote, names, videos, files } = partsOf(line, items);
  const parts: Part[] = [];
  const add = (key: string, tray: boolean, content: ReactNode) => parts.push({ key, tray, content });

  const alone = files.length === 0;
  const [only] = pictures;
  if (pictures.length === 1 && only) {
    add("picture", alone, <PictureCard {...only} onOpen={opens(0)} />);
  } else if (only) {
    add("pictures", alone, <PictureStrip items={pictures} onOpen={openAt} />);
  }
  if (remote.length > 0) {
    const shared = { host, refs: remote, names, sizes };
    add("remote", alone, <InboundPictures {...shared} onOpen={openAt} />);
  }
  for (const [index, ref] of videos.entries()) {
    const at = pictures.length + remote.length + index;
    const name = inboundName(ref);
    const bytes = items?.find((item) => kept(item.name) === kept(name))?.size;
    const shared = { host, refName: ref, name, size: sizes?.[ref], bytes };
    add(ref, alone && index === videos.length - 1, <InboundVideo {...shared} onOpen={opens(at, true)} />);
  }
  for (const [index, file] of files.entries()) {
    const { name, size } = file;
    const source = sourceOf(host, file);
    const open = onOpen && source && (() => onOpen(source));
    add(`file ${index}`, index === files.length - 1, <FileCard name={name} size={size} onOpen={open} />);
  }
  if (text)
    add(
      "text",
      true,
      <div className={styles.bubble} data-wide={isWide(text) || undefined}>
        <UserText text={text} mentions={line.mentions} />
      </div>,
    );

  const copy = text || line.files.join("、");
  return (
    <div className={styles.body}>
      {parts.map(({ key, tray, content }) => (
        <Seg
          key={key}
          side="user"
          tools={tools && tray && (!text || key === "text") ? () => tools(copy) : undefined}
          badge={key === parts.at(-1)?.key && badge}
        >
          {content}
        </Seg>
      ))}
    </div>
  );
}
