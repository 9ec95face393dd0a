import { number, type Raw, record, records } from "../../../shared/read.ts";
import { ask } from "../chats/ask.ts";
import {
  type CheckIn,
  checkInExpr,
  checkInKey,
  checkInName,
  checkInOf,
  checkInPrompt,
  routinesOf,
  runsOf,
} from "../model/routines.ts";
import { keyOf } from "../model/session-keys.ts";
import { seeThrough } from "../see-through.ts";
import { remember } from "../surroundings/remote.ts";
import type { Routines } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createNewest } from "./newest.ts";

const all = { includeDisabled: true } as const;
/** How long a run that was asked for takes to show in the listing. */
const runShowsMs = 1500;
/** Runs on the half hour may begin this much later, so that they don't all begin at once. */
const staggerMs = 600_000;

/** The gateway refuses a change when the listing is no longer the latest. */
function asListed(answer: unknown): Raw {
  const revision = number(record(answer).configRevision);
  return revision === undefined ? {} : { expectedConfigRevision: revision };
}

export function createRoutines(store: Core & Routines): Routines {
  const { host, clock } = store;
  const begin = createNewest();

  async function changeCheckIn(bot: string, cadence: CheckIn["cadence"]): Promise<void> {
    const listing = await host.call("cron.list", all);
    const known = checkInOf(listing, bot);
    const { hour, minute } = known ?? { hour: 9, minute: 0 };
    const schedule = cadence !== "off" && {
      kind: "cron",
      expr: checkInExpr(cadence, hour, minute),
      tz: Intl.DateTimeFormat().resolvedOptions().timeZone,
      ...(minute % 30 === 0 && { staggerMs }),
    };
    if (known) {
      const patch = { enabled: cadence !== "off", ...(schedule && { schedule }) };
      await host.call("cron.update", { id: known.id, patch, ...asListed(listing) });
    } else if (schedule) {
      await host.call("cron.add", {
        name: checkInName,
        agentId: bot,
        schedule,
        sessionTarget: `session:${keyOf(bot)}`,
        wakeMode: "now",
        payload: { kind: "agentTurn", message: checkInPrompt },
        delivery: { mode: "none" },
        declarationKey: checkInKey + store.uuid(),
      });
    }
  }

  return {
    async loadRoutines(bot) {
      const newest = begin(bot);
      const answer = await ask(store, "cron.list", all);
      if (answer === undefined || !newest()) return;
      const routines = routinesOf(answer, bot);
      const checkIn = checkInOf(answer, bot);
      remember(`routines:${bot}`, routines);
      remember(`checkin:${bot}`, checkIn);
      store.patch((state) => ({
        routines: { ...state.routines, [bot]: routines },
        checkIns: { ...state.checkIns, [bot]: checkIn },
      }));
    },

    async setCheckIn(bot, cadence) {
      await seeThrough(store, () => changeCheckIn(bot, cadence));
      await store.loadRoutines(bot);
    },

    async toggleRoutine(bot, id, enabled) {
      await seeThrough(store, async () => {
        const listing = await ask(store, "cron.list", all);
        await host.call("cron.update", { id, patch: { enabled }, ...asListed(listing) });
      });
      await store.loadRoutines(bot);
    },

    async runRoutine(bot, id) {
      await host.call("cron.run", { id, mode: "force" });
      clock.after(runShowsMs, () => store.loadRoutines(bot));
    },

    async removeRoutine(bot, id) {
      const remove = () => host.call("cron.remove", { id });
      const isThere = async () =>
        records(record(await host.call("cron.list", all)).jobs).some((job) => job.id === id);
      await seeThrough<unknown>(store, remove, async () => (await isThere()) && remove());
      await store.loadRoutines(bot);
    },

    routineRuns: async (id) => runsOf(await host.call("cron.runs", { id, limit: 8 })),
  };
}
