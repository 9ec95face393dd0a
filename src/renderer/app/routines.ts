import type { Host } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { number, type Raw, record, records } from "../../shared/read.ts";
import {
  type CheckIn,
  checkInExpr,
  checkInKey,
  checkInName,
  checkInOf,
  checkInPrompt,
  type RoutineRun,
  runsOf,
} from "./model/routines.ts";
import { keyOf } from "./model/session-keys.ts";
import { makeOnce, unlessDone } from "./see-through.ts";

interface Tools {
  host: Host;
  clock?: Clock;
}

/** Runs on the half hour may begin this much later, so that they don't all begin at once. */
const staggerMs = 600_000;

const listing = ({ host }: Tools) => host.call("cron.list", { includeDisabled: true });

const revisionOf = (answer: unknown) => number(record(answer).configRevision);

/** The gateway refuses a change when the listing is no longer the latest: then it is made by a new one. */
async function change(tools: Tools, id: string, patch: { enabled?: boolean; schedule?: Raw }): Promise<void> {
  const update = (revision?: number) =>
    tools.host.call("cron.update", {
      id,
      patch,
      ...(revision !== undefined && { expectedConfigRevision: revision }),
    });
  const known = revisionOf(await listing(tools));
  await update(known).catch(async (error) => {
    const now = revisionOf(await listing(tools));
    if (now === known) throw error;
    await update(now);
  });
}

export const switchRoutine = (tools: Tools, id: string, enabled: boolean): Promise<void> =>
  change(tools, id, { enabled });

/** Begins a run now. Nobody can tell it from another, so it is asked for once. */
export const runRoutine = (tools: Tools, id: string): Promise<unknown> =>
  makeOnce<unknown>(tools, ({ call }) => call("cron.run", { id, mode: "force" }));

export const removeRoutine = (tools: Tools, id: string): Promise<unknown> =>
  unlessDone<unknown>(
    () => tools.host.call("cron.remove", { id }),
    async () => !records(record(await listing(tools)).jobs).some((job) => job.id === id),
  );

export const routineRuns = async ({ host }: Tools, id: string): Promise<RoutineRun[]> =>
  runsOf(await host.call("cron.runs", { id, limit: 8 }));

/** How often a Bot reports by itself. */
export async function setCheckIn(
  tools: Tools & { uuid(): string },
  bot: string,
  cadence: CheckIn["cadence"],
): Promise<void> {
  const find = async () => checkInOf(await listing(tools), bot) ?? undefined;
  const known = await find();
  const { hour, minute } = known ?? { hour: 9, minute: 0 };
  const schedule = cadence !== "off" && {
    kind: "cron",
    expr: checkInExpr(cadence, hour, minute),
    tz: Intl.DateTimeFormat().resolvedOptions().timeZone,
    ...(minute % 30 === 0 && { staggerMs }),
  };
  if (known) await change(tools, known.id, { enabled: cadence !== "off", ...(schedule && { schedule }) });
  else if (schedule) {
    const job = {
      name: checkInName,
      agentId: bot,
      schedule,
      sessionTarget: `session:${keyOf(bot)}`,
      wakeMode: "now",
      payload: { kind: "agentTurn", message: checkInPrompt },
      delivery: { mode: "none" },
      declarationKey: checkInKey + tools.uuid(),
    } as const;
    await makeOnce<unknown>(tools, ({ call }) => call("cron.add", job), find);
  }
}
