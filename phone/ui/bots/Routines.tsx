import type { Routine } from "../../../src/renderer/app/model/routines.ts";
import { switchRoutine, useRoutines } from "../../../src/renderer/app/routines.ts";
import { staleText } from "../../../src/renderer/app/surroundings/remote.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { useChosen } from "../../../src/renderer/ui/kit/chosen.ts";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Profile.module.css";

/** What a Bot does by itself. */
export function Routines({ bot: id, onTalk }: { bot: string; onTalk(): void }) {
  const store = useOps();
  const member = useMember();
  const { routines, error, reload } = useRoutines(store.host, id);
  return (
    <div className={styles.groups}>
      {routines && <Problem text={staleText(error)} />}
      {routines?.length ? (
        <Group owners>
          {routines.map((routine) => (
            <RoutineRow key={routine.id} routine={routine} onChanged={reload} />
          ))}
        </Group>
      ) : (
        <p className={styles.note}>
          {routines ? "还没有定时任务。" : error ? `没读到定时任务：${error}` : "正在读取…"}
        </p>
      )}
      {!member && (
        <Button
          size={36}
          onClick={() => {
            store.addToDraft(id, "每个工作日早上 9 点，");
            onTalk();
          }}
        >
          新建一个定时任务
        </Button>
      )}
    </div>
  );
}

function RoutineRow({ routine, onChanged }: { routine: Routine; onChanged(): Promise<unknown> }) {
  const store = useOps();
  const save = async (on: boolean) => {
    await switchRoutine(store, routine.id, on);
    await onChanged();
  };
  const { shown, problem, choose } = useChosen(`routine ${routine.id}`, routine.enabled, save, "没改成");
  return (
    <Row title={routine.name} note={problem || routine.when} tone={problem ? "warning" : undefined}>
      <Switch label={routine.name} checked={shown} onChange={choose} />
    </Row>
  );
}
