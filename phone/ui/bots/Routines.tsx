import { useState } from "react";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { messageOf } from "../../../src/shared/scrub.ts";
import { useStore } from "../../store/store.ts";
import { Problem } from "./Problem.tsx";
import styles from "./Profile.module.css";

/** What a Bot does by itself. */
export function Routines({ bot: id, onTalk }: { bot: string; onTalk(): void }) {
  const [routines, store] = useStore((state) => state.routines[id]);
  const [problem, setProblem] = useState("");
  return (
    <div className={styles.groups}>
      {routines?.length ? (
        <Group>
          {routines.map((routine) => (
            <Row key={routine.id} title={routine.name} note={routine.when}>
              <Switch
                label={`${routine.enabled ? "停用" : "启用"}「${routine.name}」`}
                checked={routine.enabled}
                onChange={(on) => {
                  setProblem("");
                  store
                    .toggleRoutine(id, routine.id, on)
                    .catch((error) => setProblem(`没改成：${messageOf(error)}`));
                }}
              />
            </Row>
          ))}
        </Group>
      ) : (
        <p className={styles.note}>{routines ? "还没有定时任务。" : "正在读取…"}</p>
      )}
      <Problem text={problem} />
      <Button
        size={36}
        onClick={() => {
          const before = store.snapshot().drafts[id]?.trim();
          store.draft(id, [before, "每个工作日早上 9 点，"].filter(Boolean).join("\n\n"));
          onTalk();
        }}
      >
        新建一个定时任务
      </Button>
    </div>
  );
}
