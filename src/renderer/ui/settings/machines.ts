import type { Host } from "../../../shared/channels.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { type Machine, readMachines } from "../entry/backups.ts";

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
    async rename({ machineId }: Machine, label: string) {
      await host.session(`/session/machines/${encodeURIComponent(machineId)}`, {
        method: "PATCH",
        body: { label },
      });
      await reload();
    },
    async remove({ machineId }: Machine) {
      await host.session(`/session/machines/${encodeURIComponent(machineId)}`, { method: "DELETE" });
      await reload();
    },
  };
}
