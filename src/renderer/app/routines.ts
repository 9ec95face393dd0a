import { useMemo } from "react";
import type { Host } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { number, type Raw, record, records, string } from "../../shared/read.ts";
import {
  type CheckIn,
  checkInExpr,
  checkInKey,
  checkInName,
  checkInOf,
  checkInPrompt,
  idOf,
  jobsOf,
  type Routine,
  type RoutineRun,
  routinesOf,
  runsOf,
} from "./model/routines.ts";
import { keyOf } from "./model/session-keys.ts";
import { makeOnce, unlessDone } from "./see-through.ts";
import { ofGateway } from "./surroundings/gateway.ts";
import { useRemote } from "./surroundings/remote.ts";

interface Tools {
  host: Host;
  clock?: Clock;
}

/** Runs on the half hour may begin this much later, so that they don't all begin at once. */
const staggerMs = 600_000;

/** Nobody tells what is changed on another device. */
const lookMs = 15_000;

const listing = ({ host }: Pick<Tools, "host">) => host.call("cron.list", { includeDisabled: true });

export interface Routines {
  /** Absent until they have been read. */
  routines?: readonly Routine[];
  /** Null where the Bot doesn't report by itself. */
  checkIn?: CheckIn | null;
  /** Why they could not be read. */
  error: string;
  reload(): Promise<unknown>;
}

/** What a Bot does by itself; another value of `anew` reads it again. */
export function useRoutines(host: Host, bot: string, anew?: unknown): Routines {
  const { data, error, reload } = useRemote<unknown>("routines", () => listing({ host }), {
    anew,
    onReturn: true,
    every: lookMs,
  });
  return useMemo(
    () => ({
      ...(data !== undefined && { routines: routinesOf(data, bot), checkIn: checkInOf(data, bot) }),
      error,
      reload,
    }),
    [data, bot, error, reload],
  );
}

/** By which routines run: the one in the settings, else this computer's. */
export async function timeZone(host: Pick<Host, "call">): Promise<string> {
  const { readConfig } = await import("./configuration.ts");
  const { agents } = (await readConfig(host)).config;
  const { userTimezone } = record(record(agents).defaults);
  return string(userTimezone) || Intl.DateTimeFormat().resolvedOptions().timeZone;
}

const revisionOf = (answer: unknown) => number(record(answer).configRevision);

/** By id: what a message names is looked for once, for there may be many such messages. */
const sought = new Set<string>();
ofGateway(() => sought.clear());

const nameIn = (answer: unknown, bot: string, id: string): string | undefined =>
  routinesOf(answer, bot).find((one) => one.id === id)?.name;

/** The name of the routine that a message comes from; null once it is gone, nothing while that isn't known. */
export function useRoutineName(host: Host, bot: string, id: string): string | null | undefined {
  const { data, loading } = useRemote<unknown>("routines", () => listing({ host }), {
    enough(known) {
      const asked = sought.has(id);
      sought.add(id);
      return asked || nameIn(known, bot, id) !== undefined;
    },
  });
  const name = useMemo(() => nameIn(data, bot, id), [data, bot, id]);
  return name ?? (data === undefined || loading ? undefined : null);
}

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
    async () => !records(record(await listing(tools)).jobs).some((job) => idOf(job) === id),
  );

/** Ends all that a Bot does by itself; `onEnded` hears of each. */
export async function removeRoutines(
  tools: Tools,
  bot: string,
  onEnded: (name: string) => void,
): Promise<void> {
  for (const job of jobsOf(await listing(tools), bot)) {
    await removeRoutine(tools, idOf(job));
    onEnded(string(job.name));
  }
}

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
    tz: await timeZone(tools.host),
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
