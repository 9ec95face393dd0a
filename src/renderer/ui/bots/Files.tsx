import { useMemo, useState } from "react";
import { useArtifacts } from "../../app/artifacts.ts";
import { type Artifact, sizeText } from "../../app/model/routines.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { useOps } from "../../app/store/store.ts";
import { usePages } from "../cards/pages.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Glyph } from "../kit/Icon.tsx";
import { useReady } from "../kit/page.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { useToday } from "../kit/today.ts";
import { byDay } from "./days.ts";
import { LongRows } from "./LongRows.tsx";
import { PagesSection } from "./PagesSection.tsx";
import styles from "./Panel.module.css";
import { Section } from "./Section.tsx";
import { Workspace } from "./Workspace.tsx";

interface FilesProps {
  /** The Bot. */
  id: string;
  /** Changes when the Bot may have sent more. */
  anew: unknown;
}

/** What a Bot sent, and what it works with. */
export function Files({ id, anew }: FilesProps) {
  const [own, setOwn] = useState(false);
  return (
    <>
      <div className={styles.modes}>
        <Button size={28} tone={own ? "bare" : "quiet"} aria-pressed={!own} onClick={() => setOwn(false)}>
          发给你的
        </Button>
        <Button size={28} tone={own ? "quiet" : "bare"} aria-pressed={own} onClick={() => setOwn(true)}>
          它的工作区
        </Button>
      </div>
      {own ? <Workspace id={id} /> : <Sent id={id} anew={anew} />}
    </>
  );
}

function Sent({ id, anew }: FilesProps) {
  const store = useOps();
  const { data: files, error } = useArtifacts(store.host, keyOf(id), anew);
  const { pages, problem } = usePages();
  const ready = useReady();
  const today = useToday();
  const days = useMemo(
    () => byDay(files ?? [], store.snapshot().lines[id] ?? [], today),
    [files, store, id, today],
  );
  const mine = pages?.filter(({ bot }) => bot === undefined || bot === id) ?? [];
  if (!files && error) return <p className={styles.alone}>没读到它发给你的文件：{error}</p>;
  if (!files || (!pages && !problem && ready))
    return (
      <Section title="网页和文件">
        <SkeletonRows count={3} />
      </Section>
    );
  if (files.length + mine.length === 0)
    return (
      <p className={styles.alone}>
        它发给你的页面、文件和图片会出现在这里。它干活时写的文件在「它的工作区」里。
      </p>
    );
  return (
    <>
      <PagesSection pages={mine} />
      {days.map(({ title, files }, index) => (
        <Section key={index} title={title}>
          <LongRows rows={files} height={() => 42}>
            {(file) => <FileRow key={file.id} bot={id} file={file} />}
          </LongRows>
        </Section>
      ))}
    </>
  );
}

function FileRow({ bot, file }: { bot: string; file: Artifact }) {
  const { host } = useOps();
  const { busy, problem, act } = useActing();
  const [saved, setSaved] = useState(false);
  const save = () =>
    act(
      "save",
      () => host.save(keyOf(bot), file.id, file.name),
      (end) => setSaved(end === "saved"),
    );
  return (
    <div className={styles.row}>
      <Glyph name={file.kind === "image" ? "image" : "file"} size={16} />
      <span className={styles.words}>
        <b title={file.name}>{file.name}</b>
        {problem && (
          <span className={styles.two} data-wrong role="alert">
            {problem}
          </span>
        )}
      </span>
      {file.saveable ? (
        <Button
          size={28}
          className={styles.shy}
          aria-description={file.name}
          data-shown={busy || saved ? "" : undefined}
          disabled={busy !== ""}
          onClick={() => void save()}
        >
          {busy ? "正在存…" : saved ? "已存" : "存下来"}
        </Button>
      ) : (
        <span className={styles.size}>{sizeText(file.size) || "没留内容"}</span>
      )}
    </div>
  );
}
