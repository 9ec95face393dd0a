/*
 * Lists the attached files by name, each with a button that hands its id to the owner. It keeps no
 * state, so a file disappears only when the owner passes a list without it.
 */
import type { Attachment } from "../../app/model/attachments.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./QuickChat.module.css";

interface ChipsProps {
  files: readonly Attachment[];
  onRemove(id: string): void;
}

/** The files that go with the question. */
export const Chips = ({ files, onRemove }: ChipsProps) => (
  <ul className={styles.files}>
    {files.map(({ id, name, type }) => (
      <li key={id} className={styles.file}>
        <Icon name={type === "image" ? "image" : "file"} size={14} />
        <span className={styles.name} title={name}>
          {name}
        </span>
        <button type="button" aria-label={`去掉 ${name}`} onClick={() => onRemove(id)}>
          <Icon name="close" size={10} stroke={1.75} />
        </button>
      </li>
    ))}
  </ul>
);
