/*
 * Loads a bot's routines and its check-in from one cron listing, remembers both and patches them
 * into the state. Every change goes to the gateway first and is followed by a new load, so the
 * state shows what the gateway lists.
 */
import { ask } from "../chats/ask.ts";
import { checkInOf, routinesOf } from "../model/routines.ts";
import { removeRoutine, routineRuns, runRoutine, setCheckIn, switchRoutine } from "../routines.ts";
import { remember } from "../surroundings/remote.ts";
import type { Routines } from "./concerns.ts";
import type { Core } from "./core.ts";
import { createNewest } from "./newest.ts";

/** How long a run that was asked for takes to show in the listing. */
const runShowsMs = 1500;

export function createRoutines(store: Core & Routines): Routines {
  const begin = createNewest();

  return {
    async loadRoutines(bot) {
      const newest = begin(bot);
      const answer = await ask(store, "cron.list", { includeDisabled: true });
      // A failed request, or a newer load begun for the same bot, leaves the state as it is.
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
      // This is the imported function; a method's name is not in scope within its own body.
      await setCheckIn(store, bot, cadence);
      await store.loadRoutines(bot);
    },

    async toggleRoutine(bot, id, enabled) {
      await switchRoutine(store, id, enabled);
      await store.loadRoutines(bot);
    },

    async runRoutine(bot, id) {
      await runRoutine(store, id);
      // Not awaited: the caller is free before the listing is read again.
      store.clock.after(runShowsMs, () => store.loadRoutines(bot));
    },

    async removeRoutine(bot, id) {
      await removeRoutine(store, id);
      await store.loadRoutines(bot);
    },

    routineRuns: (id) => routineRuns(store, id),
  };
}
