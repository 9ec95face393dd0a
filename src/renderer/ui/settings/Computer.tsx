/*
 * Puts together the page on where the Bots run and which machines the person uses. It holds what
 * the parts share: the gateway's status, the open question and one `acting`. Removing, resetting
 * or rolling back first sets `asked`; `ComputerQuestion` then calls `answer`, which does the work,
 * and the outcome is told in the line near the bottom.
 */
import { useEffect, useState } from "react";
import { useCloudComputer } from "../../app/cloud-computer.ts";
import { useStore } from "../../app/store/store.ts";
import { restoreBackup } from "../entry/backups.ts";
import { useActing } from "../kit/acting.ts";
import { intoView } from "../kit/into-view.ts";
import { useMember, usePhone } from "../kit/page.ts";
import { Backups } from "./Backups.tsx";
import { CloudComputer } from "./CloudComputer.tsx";
import { type Asked, ComputerQuestion } from "./ComputerQuestion.tsx";
import { Devices } from "./Devices.tsx";
import { useHost } from "./gateway-place.ts";
import { LocalBots } from "./LocalBots.tsx";
import { useMachines } from "./machines.ts";
import styles from "./Pages.module.css";
import { Place } from "./Place.tsx";
import { ThisComputer } from "./ThisComputer.tsx";

/** Where the Bots run, and on which machines the person is. */
export function Computer() {
  const [{ place, ready }, { host }] = useStore(({ link }) => ({
    place: link.place,
    ready: link.phase === "ready",
  }));
  // Anything other than "local" is treated as a cloud computer, also a place that isn't known yet.
  const local = place === "local";
  const guest = useMember();
  const { cloud, restart } = useCloudComputer(host, place);
  const [status, setStatus] = useHost(host);
  // Undefined while no question is open.
  const [asked, setAsked] = useState<Asked>();
  const acting = useActing();
  const { busy, problem, note, act, tell } = acting;
  const machines = useMachines(host, local);
  // Clears what was said last, so the words of an earlier action don't stand beside a new
  // question.
  const ask = (next: Asked) => {
    tell();
    setAsked(next);
  };
  const phone = usePhone();

  // What was said of a computer that starts anew is over once it is back; its gateway may answer before.
  const back = ready && cloud.state !== "preparing";
  // The note isn't a dependency, so one given while `back` is true stays: it goes once `back` has
  // turned false and then true again. This needs a `tell` that stays the same between renders, or
  // the note would vanish at once. A problem is left standing.
  useEffect(() => {
    if (back && !problem) tell();
  }, [back, problem, tell]);

  // The question closes only on success. After a failure `asked` is still set, so the question
  // stays open with the problem in it and can be answered again.
  const answer = (name: string, work: () => Promise<unknown>, done?: string) =>
    void act(name, work, () => {
      setAsked(undefined);
      // Without `done`, as for a removed machine, this says nothing new.
      tell(done);
    });

  return (
    <>
      <Place status={status} onStatus={setStatus} />
      {!phone && <ThisComputer />}
      <Devices
        machines={machines.data}
        problem={machines.error}
        onRename={machines.rename}
        onRemove={(machine) => ask({ kind: "remove", machine })}
      />
      {local ? (
        <LocalBots status={status} cloud={cloud} acting={acting} onStatus={setStatus} />
      ) : (
        <CloudComputer
          cloud={cloud}
          acting={acting}
          onRestart={() => restart("update")}
          onReset={() => ask({ kind: "reset" })}
        />
      )}
      {!guest && !local && <Backups onRestore={(backup) => ask({ kind: "rollback", backup })} />}
      {(problem || note) && (
        <p
          key={problem || note}
          ref={intoView}
          className={styles.said}
          data-wrong={problem ? "" : undefined}
          role="status"
        >
          {problem || note}
        </p>
      )}
      {asked && (
        <ComputerQuestion
          asked={asked}
          busy={busy !== ""}
          problem={problem}
          onCancel={() => setAsked(undefined)}
          onReset={() => answer("reset", () => restart("reset"), "正在重置，半分钟左右会重新连上。")}
          onRollback={(backup) =>
            answer("rollback", () => restoreBackup(host, backup), "正在恢复，十几秒后会重新连上。")
          }
          onRemove={(machine) => answer("remove", () => machines.remove(machine))}
        />
      )}
    </>
  );
}
