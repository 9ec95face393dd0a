import { useState } from "react";
import type { SaveOutcome } from "../../../shared/records.ts";
import { sizeText } from "../../app/model/attachments.ts";
import { FileName } from "../kit/FileName.tsx";
import { Glyph } from "../kit/Icon.tsx";
import { usePhone } from "../kit/page.ts";
import styles from "./FileCard.module.css";
import { bandOf, isSheet, kindOf } from "./names.ts";

/** A page that shows by its band what kind of file it is. No `svg`: a folder may hold thousands, a chat hundreds. */
export const DocIcon = ({ name, small = false }: { name: string; small?: boolean }) => (
  <span
    className={styles.doc}
    style={{ color: bandOf(name) ?? "transparent" }}
    data-small={small || undefined}
    data-sheet={isSheet(name) || undefined}
    aria-hidden="true"
  />
);

interface FileCardProps {
  name: string;
  /** In bytes. */
  size?: number;
  onSave?(): Promise<SaveOutcome | "opened">;
  onOpen?(): void;
}

/** A file by its name: a press opens it, or saves it where it can't be opened. */
export function FileCard({ name, size, onSave, onOpen }: FileCardProps) {
  const [state, setState] = useState<"idle" | "saving" | "saved" | "failed">("idle");
  const save = async () => {
    if (!onSave || state === "saving") return;
    setState("saving");
    try {
      setState((await onSave()) === "saved" ? "saved" : "idle");
    } catch {
      setState("failed");
    }
  };
  const press = onOpen ?? (onSave && save);
  /** A phone has but the name of most files. */
  const elsewhere = usePhone() && !press;
  const words = {
    idle: (sizeText(size) || kindOf(name)) + (elsewhere ? " · 到电脑上看" : ""),
    saving: "正在取…",
    saved: "已存好",
    failed: "没取到，再点一次",
  };
  const about = (
    <>
      <DocIcon name={name} />
      <span className={styles.words}>
        <span className={styles.name}>
          <FileName name={name} />
        </span>
        <span className={styles.state} aria-live="polite">
          {words[state]}
        </span>
      </span>
    </>
  );
  return (
    <div className={styles.card} title={name} data-file data-save={onSave && ""}>
      {press ? (
        <button type="button" className={styles.press} onClick={press}>
          {about}
        </button>
      ) : (
        <span className={styles.press}>{about}</span>
      )}
      {onSave && (
        <button
          type="button"
          className={styles.save}
          title="存下来"
          aria-description={name}
          data-busy={state === "saving" || undefined}
          onClick={save}
        >
          <Glyph name={state === "saved" ? "check" : "download"} size={15} />
        </button>
      )}
    </div>
  );
}
