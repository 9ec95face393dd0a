import { memo, useRef } from "react";
import { sizeText, whenText } from "../../app/model/routines.ts";
import { Glyph } from "../kit/Icon.tsx";
import { useNear } from "../kit/near.ts";
import { DocIcon } from "../message/FileCard.tsx";
import styles from "./Panel.module.css";
import { folderOf, type WorkspaceEntry } from "./workspace.ts";

interface FileRowsProps {
  entries: readonly WorkspaceEntry[];
  /** Says in which folder each lies. */
  placed: boolean;
  onOpen(entry: WorkspaceEntry): void;
}

const atOnce = 50;
/** About how high they are. */
const [fileHeight, folderHeight] = [56, 40];

/** The files of a folder, which may be thousands: they are drawn as they come near. */
export const FileRows = memo(function FileRows({ entries, ...rest }: FileRowsProps) {
  const parts = Array.from({ length: Math.ceil(entries.length / atOnce) }, (_, part) =>
    entries.slice(part * atOnce, (part + 1) * atOnce),
  );
  return parts.map((part, index) => <Part key={index} first={index === 0} entries={part} {...rest} />);
});

function Part({ entries, first, placed, onOpen }: FileRowsProps & { first: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  const near = useNear(place, first);
  const height = entries.reduce((sum, { folder }) => sum + (folder ? folderHeight : fileHeight), 0);
  if (!near) return <div ref={place} style={{ height }} />;
  return entries.map((entry) => (
    <Entry key={entry.path} entry={entry} placed={placed} onOpen={() => onOpen(entry)} />
  ));
}

interface EntryProps {
  entry: WorkspaceEntry;
  placed: boolean;
  onOpen(): void;
}

function Entry({ entry: { path, name, folder, size, at }, placed, onOpen }: EntryProps) {
  const about = [
    placed && (folderOf(path) || "工作区"),
    !folder && sizeText(size),
    (placed || !folder) && at !== undefined && whenText(at),
  ].filter(Boolean);
  return (
    <button type="button" className={styles.row} onClick={onOpen}>
      {folder ? <Glyph name="folder" size={18} /> : <DocIcon name={name} small />}
      <span className={styles.words}>
        <b>{name}</b>
        {about.length > 0 && <span>{about.join(" · ")}</span>}
      </span>
      {folder && <Glyph name="chevron" size={13} />}
    </button>
  );
}
