import type { Host } from "../../../shared/channels.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { type Machine, readMachines, removeMachine, renameMachine } from "../entry/backups.ts";

/** The person's computers and phones, with what can be done to one of them. */
export function useMachines(host: Host, local: boolean) {
  const { data, error, reload } = useRemote(
    `machines:${local}`,
    async () => readMachines(await host.session("/session/machines")),
    { persist: false },
  );
  return {
    data,
    error,
    rename: (machine: Machine, label: string) => renameMachine(host, machine, label).then(reload),
    remove: (machine: Machine) => removeMachine(host, machine).then(reload),
  };
}
