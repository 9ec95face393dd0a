/*
 * Draws the files that go with a message as a list of tiles, each with a button that hands the
 * file's id to the parent, and then a shimmering placeholder for each file still being read. The
 * files belong to the parent; the list itself only scrolls down when something is added. A tile
 * becomes a video, a picture or a name card, depending on the MIME type, the type and whether the
 * picture loaded.
 */
import { memo, useLayoutEffect, useRef, useState } from "react";
import type { Attachment } from "../../app/model/attachments.ts";
import { sizeText } from "../../app/model/attachments.ts";
import { classes } from "../kit/classes.ts";
import { FileName } from "../kit/FileName.tsx";
import { Icon } from "../kit/Icon.tsx";
import { shimmer } from "../kit/Skeleton.tsx";
import { DocIcon } from "../message/FileCard.tsx";
import styles from "./Attached.module.css";

interface AttachedProps {
  files: readonly Attachment[];
  /** How many more are being read. */
  coming: number;
  onRemove(id: string): void;
}

/** What goes with the message. */
export function Attached({ files, coming, onRemove }: AttachedProps) {
  const list = useRef<HTMLUListElement>(null);
  /** Grows when a file comes, and once more when it has been read. */
  const size = 2 * files.length + coming;
  const before = useRef(0);
  // What was added last is to be seen.
  useLayoutEffect(() => {
    // One file takes the size from 0 to 1 while it is read and to 2 once it is there, so both
    // moments scroll; removing a file lowers the size and leaves the scroll position alone.
    if (size > before.current) list.current!.scrollTop = list.current!.scrollHeight;
    before.current = size;
  }, [size]);
  return (
    <ul className={styles.files} ref={list}>
      {files.map((file) => (
        <li key={file.id} className={styles.file}>
          <Tile file={file} />
          <button
            type="button"
            className={styles.remove}
            aria-label={`去掉 ${file.name}`}
            onClick={() => onRemove(file.id)}
          >
            <Icon name="close" size={10} stroke={2} />
          </button>
        </li>
      ))}
      {Array.from({ length: coming }, (_, index) => (
        <li key={index} className={classes(styles.still, shimmer)} aria-label="正在读取" />
      ))}
    </ul>
  );
}

/**
 * Memoised on the file object, so a change in the count alone does not build the long data address
 * again.
 */
const Tile = memo(function Tile({ file: { name, type, mimeType, content, size } }: { file: Attachment }) {
  const address = `data:${mimeType};base64,${content}`;
  const [broken, setBroken] = useState(false);
  if (mimeType.startsWith("video/")) {
    return (
      <span className={styles.still} title={name}>
        {content && <video src={`${address}#t=0.1`} muted preload="metadata" />}
        <Icon name="play" size={16} />
      </span>
    );
  }
  if (type === "image" && !broken) {
    return (
      <img className={styles.still} src={address} alt={name} title={name} onError={() => setBroken(true)} />
    );
  }
  return (
    <span className={styles.card}>
      <DocIcon name={name} small />
      <span className={styles.name} title={name}>
        <FileName name={name} />
      </span>
      <small>{sizeText(size)}</small>
    </span>
  );
});
