/*
 * Joins the device list, the cloud computer, its backups and the way to disconnect on one page.
 * The child rows don't carry out risky actions themselves: they call ask, which puts one question
 * in state, and ComputerQuestion then does the work through run. One useActing serves the whole
 * page, so its busy name, problem and note are shared by the restart button and the questions.
 * Renaming a device is apart from this, as Device keeps its own.
 */
import { useEffect, useState } from "react";
import { readMachines, renameMachine } from "../../../src/renderer/ui/entry/backups.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useStore } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import { Backups } from "./Backups.tsx";
import { BotsComputer } from "./BotsComputer.tsx";
import { type Asking, ComputerQuestion } from "./ComputerQuestion.tsx";
import { useCloudList } from "./cloud-list.ts";
import { Device } from "./Device.tsx";
import styles from "./Settings.module.css";
import { ThisDevice } from "./ThisDevice.tsx";

/** Does what was asked for, and says what follows. */
export type Run = (name: string, work: () => Promise<unknown>, told?: string) => Promise<void>;

/** The devices, the computer that the Bots live on, and the way out. */
export function Computer() {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const member = useMember();
  const machines = useCloudList("/session/machines", readMachines);
  // Undefined means that no question is open. The object itself also serves as the question's
  // identity in run.
  const [asking, setAsking] = useState<Asking>();
  const { busy, problem, note, act, tell } = useActing();
  // Clears the earlier note before the question changes, so that it isn't read as belonging to the
  // new one. Called without an argument, it closes the question.
  const ask = (next?: Asking) => {
    tell();
    setAsking(next);
  };
  // The asking compared below is the one from the render in which run was called. If a reset was
  // confirmed and another question was opened meanwhile, the objects differ and the newer one
  // stays. An update started without a question leaves a later one open in the same way.
  const run: Run = (name, work, told) =>
    act(name, work, () => {
      // Another question may stand there by now.
      setAsking((now) => (now === asking ? undefined : now));
      tell(told);
    });
  // What was told to come has come.
  useEffect(() => {
    // A note such as "reconnecting in half a minute" is set while the link may still be ready. The
    // effect doesn't run again for that, so the note stays until ready has gone false and come
    // back true.
    if (ready && !problem) tell();
  }, [ready, problem, tell]);

  // The problem is shown in one place at a time: inside the question while one is open, otherwise
  // on the page.
  return (
    <>
      <ThisDevice />
      <Group
        title="你的设备"
        id="devices"
        note="连过这台云电脑的电脑和手机。移除只是从列表里去掉，要彻底不让它用，到网页的连接页里点「全部撤销」。"
      >
        {machines.entries.length === 0 && <Row title={machines.instead("还没有")} />}
        {machines.entries.map((machine) => (
          <Device
            key={machine.machineId}
            machine={machine}
            owner={!member}
            onRename={async (label) => {
              await renameMachine(host, machine, label);
              // Read again before the promise settles, so that Device leaves its field only once
              // the list was fetched anew.
              await machines.read();
            }}
            onRemove={() => ask({ kind: "remove", machine })}
          />
        ))}
      </Group>
      <BotsComputer owner={!member} busy={busy} run={run} onReset={() => ask({ kind: "reset" })} />
      {!member && <Backups onRestore={(backup) => ask({ kind: "rollback", backup })} />}
      <Group title="连接" id="connection">
        <Row title={ready ? "已连接" : "没连上"} note={member && "你是成员，建 Bot、改设置这类事要主人来做"}>
          <Button size={36} onClick={() => ask({ kind: "unpair" })}>
            断开连接
          </Button>
        </Row>
      </Group>
      {!asking && <Problem text={problem} />}
      {note && (
        <p className={styles.told} role="status">
          {note}
        </p>
      )}
      {asking && (
        <ComputerQuestion
          asking={asking}
          busy={busy !== ""}
          problem={problem}
          run={run}
          again={machines.read}
          onCancel={() => ask(undefined)}
        />
      )}
    </>
  );
}
