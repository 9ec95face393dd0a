/*
 * Answers the cloud routes about the computer, its devices, backups and plan from variables that
 * the handlers share in one closure. A restart is the one change here that takes time: it answers
 * "preparing" at once, and a timer of the realm later sets "running", so a caller has to ask for
 * the status again to see it end.
 */
import { worded } from "../../../../shared/read.ts";
import { createBackups } from "../backups.ts";
import type { Realm } from "../realm.ts";
import { accountPlan, machines } from "../seeds/account.ts";
import { minute } from "../seeds/names.ts";
import { Refusal, type Routes } from "./routes.ts";

const image = "1653f0b55a7d";
const newerImage = "cc563b5bb0d6";

/** The cloud computer, the person's devices and plan. */
export function computerRoutes(realm: Realm): Routes {
  const { scene, clock, began } = realm;
  const backups = createBackups(realm);
  let runState = "running";
  const latestImage = scene === "update" ? newerImage : image;
  // In the "update" scene this differs from latestImage until a restart in update mode has
  // finished; in other scenes the two are equal from the start.
  let running = image;
  let devices = machines(began);
  let plan = accountPlan(began);
  let place = "cloud";
  const soon = () => clock.now() + 10 * minute;

  return {
    "GET /session/status": () => ({
      runState,
      version: { vezuzido: "2026.11.10", image: running, latestImage },
    }),

    "POST /session/warm": () => ({}),

    "POST /session/restart"({ query }) {
      // A failed restore throws before runState is touched, so a refused reset starts no restart.
      if (query.get("mode") === "reset" && !backups.restore(query.get("backup") ?? "latest"))
        throw new Refusal(404, "没有这份备份了");
      runState = "preparing";
      realm.later(4000, () => {
        runState = "running";
        if (query.get("mode") === "update") running = latestImage;
      });
      return { ok: true, runState };
    },

    "GET /session/place": () => ({ place, online: true }),
    "POST /session/place"({ body }) {
      place = body.place === "local" ? "local" : "cloud";
      return { place };
    },

    "GET /session/machines": () => ({ machines: devices, currentMachineRemoved: false }),
    "PATCH /session/machines/:id"({ id, body }) {
      const label = worded(body.label).trim();
      if (!devices.some(({ machineId }) => machineId === id)) throw new Refusal(404, "这台设备已经移除了");
      // A label that is blank after trimming keeps the old one and still answers ok.
      devices = devices.map((one) => (one.machineId === id && label ? { ...one, label } : one));
      return { ok: true };
    },
    "DELETE /session/machines/:id"({ id }) {
      devices = devices.filter(({ machineId }) => machineId !== id);
      return { ok: true };
    },

    "GET /session/backups": () => backups.list(),

    "GET /session/plan": () => plan,
    "POST /session/plan"({ body }) {
      const useExtra = body.useExtra === true;
      // Copies both levels, so a plan that was handed out earlier keeps its credits.
      plan = { ...plan, credits: { ...plan.credits, useExtra } };
      return plan;
    },

    "POST /session/invite": () => ({ code: "hx1:demo-setup:demo-grant", expiresAt: soon() }),
    "POST /session/grant": () => ({ grant: "demo-grant", expiresAt: soon(), access: "full" }),
  };
}
