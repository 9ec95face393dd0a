import { memo } from "react";
import { sizeText, whenText } from "../../app/model/routines.ts";
import { Glyph } from "../kit/Icon.tsx";
import { useToday } from "../kit/today.ts";
import { DocIcon } from "../message/FileCard.tsx";
import { LongRows } from "./LongRows.tsx";
import styles from "./Panel.module.css";
import { folderOf, type WorkspaceEntry } from "./workspace.ts";

interface FileRowsProps {
  entries: readonly WorkspaceEntry[];
  /** Says in which folder each lies. */
  placed: boolean;
  onOpen(entry: WorkspaceEntry): void;
}

const heightOf = ({ folder }: WorkspaceEntry) => (folder ? 40 : 56);

/** The files of a folder. */
export const FileRows = memo(({ entries, placed, onOpen }: FileRowsProps) => (
  <LongRows rows={entries} height={heightOf}>
    {(entry) => <Entry key={entry.path} entry={entry} placed={placed} onOpen={() => onOpen(entry)} />}
  </LongRows>
));

interface EntryProps {
  entry: WorkspaceEntry;
  placed: boolean;
  onOpen(): void;
}

function Entry({ entry: { path, name, folder, size, at }, placed, onOpen }: EntryProps) {
  useToday();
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
