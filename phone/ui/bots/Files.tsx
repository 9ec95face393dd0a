import { type Artifact, sizeText } from "../../../src/renderer/app/model/routines.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useSaving } from "../../../src/renderer/ui/kit/saving.ts";
import { useOps } from "../../store/store.ts";
import styles from "./Profile.module.css";

/** What a Bot has made. */
export function Files({ bot, files }: { bot: string; files?: readonly Artifact[] }) {
  if (!files) return <p className={styles.note}>正在读取…</p>;
  if (files.length === 0) return <p className={styles.note}>此 Bot 创建的页面、文件和应用会显示在这里</p>;
  return (
    <Group>
      {files.map((file) => (
        <FileRow key={file.id} bot={bot} file={file} />
      ))}
    </Group>
  );
}

function FileRow({ bot, file }: { bot: string; file: Artifact }) {
  const store = useOps();
  const { state, problem, save } = useSaving(() => store.saveArtifact(bot, file));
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
        <Button size={36} disabled={state === "busy"} onClick={() => void save()}>
          {{ idle: "存下来", busy: "…", done: "已存" }[state]}
        </Button>
      ) : (
        "没留内容"
      )}
    </Row>
  );
}
