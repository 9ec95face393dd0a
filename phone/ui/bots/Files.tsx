import { useState } from "react";
import { useArtifacts } from "../../../src/renderer/app/artifacts.ts";
import { type Artifact, sizeText } from "../../../src/renderer/app/model/routines.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { staleText } from "../../../src/renderer/app/surroundings/remote.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Profile.module.css";

/** What a Bot has made. */
export function Files({ bot }: { bot: string }) {
  const { data: files, error } = useArtifacts(useOps().host, keyOf(bot));
  if (!files) return <p className={styles.note}>{error ? `没读到它的文件：${error}` : "正在读取…"}</p>;
  if (files.length === 0) return <p className={styles.note}>此 Bot 创建的页面、文件和应用会显示在这里</p>;
  return (
    <>
      <Problem text={staleText(error)} />
      <Group>
        {files.map((file) => (
          <FileRow key={file.id} bot={bot} file={file} />
        ))}
      </Group>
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
    <Row
      title={
        <span className={styles.person}>
          <Icon name={file.kind === "image" ? "image" : "file"} size={20} />
          {file.name}
        </span>
      }
      note={problem || sizeText(file.size)}
      tone={problem ? "warning" : undefined}
    >
      {file.saveable ? (
        <Button size={36} disabled={busy !== ""} onClick={() => void save()}>
          {busy ? "…" : saved ? "已存" : "存下来"}
        </Button>
      ) : (
        "没留内容"
      )}
    </Row>
  );
}
