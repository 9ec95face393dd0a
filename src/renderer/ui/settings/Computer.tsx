import { useState } from "react";
import { useStore } from "../../app/store/store.ts";
import { useActing } from "../entry/acting.ts";
import { restoreBackup } from "../entry/backups.ts";
import { intoView } from "../kit/into-view.ts";
import { usePhone } from "../kit/page.ts";
import { Backups } from "./Backups.tsx";
import { CloudComputer } from "./CloudComputer.tsx";
import { type Asked, ComputerQuestion } from "./ComputerQuestion.tsx";
import { useCloudStatus } from "./cloud-status.ts";
import { Devices } from "./Devices.tsx";
import { useHost } from "./gateway-place.ts";
import { LocalBots } from "./LocalBots.tsx";
import { useMachines } from "./machines.ts";
import styles from "./Pages.module.css";
import { Place } from "./Place.tsx";
import { ThisComputer } from "./ThisComputer.tsx";

/** Where the Bots run, and on which machines the person is. */
export function Computer() {
  const [{ limited, local }, store] = useStore(({ link }) => ({
    limited: link.access === "limited",
    local: link.place === "local",
  }));
  const { host } = store;
  const cloud = useCloudStatus();
  const [status, setStatus] = useHost(host);
  const [asked, setAsked] = useState<Asked>();
  const acting = useActing(() => setAsked(undefined));
  const { busy, note, act, fail, clear } = acting;
  const machines = useMachines(host, local);
  const ask = (next: Asked) => {
    clear();
    setAsked(next);
  };
  const phone = usePhone();

  return (
    <>
      <Place status={status} onStatus={setStatus} />
      {!phone && <ThisComputer onProblem={fail} />}
      <Devices
        machines={machines.data}
        problem={machines.error}
        owner={!limited}
        onRename={(machine, label) => act("rename", () => machines.rename(machine, label))}
        onRemove={(machine) => ask({ kind: "remove", machine })}
      />
      {local ? (
        <LocalBots status={status} cloud={cloud} limited={limited} acting={acting} onStatus={setStatus} />
      ) : (
        <CloudComputer
          cloud={cloud}
          limited={limited}
          acting={acting}
          onReset={() => ask({ kind: "reset" })}
        />
      )}
      {!limited && !local && <Backups onRestore={(backup) => ask({ kind: "rollback", backup })} />}
      {note.text && (
        <p
          key={note.text}
          ref={intoView}
          className={styles.said}
          data-wrong={note.wrong || undefined}
          role="status"
        >
          {note.text}
        </p>
      )}
      {asked && (
        <ComputerQuestion
          asked={asked}
          busy={busy !== ""}
          problem={note.text}
          onCancel={() => setAsked(undefined)}
          onReset={() =>
            void act("reset", () => store.restartCloud("reset"), "正在重置，半分钟左右会重新连上。")
          }
          onRollback={(backup) =>
            void act("rollback", () => restoreBackup(host, backup), "正在恢复，十几秒后会重新连上。")
          }
          onRemove={(machine) => void act("remove", () => machines.remove(machine))}
        />
      )}
    </>
  );
}
