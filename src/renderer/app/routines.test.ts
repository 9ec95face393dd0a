import { expect, test } from "vitest";
import { checkInOf, routinesOf } from "./model/routines.ts";
import { removeRoutine, routineRuns, runRoutine, setCheckIn, switchRoutine } from "./routines.ts";
import { type Answer, simulate } from "./store/testing.ts";

async function enter(answers: Record<string, Answer> = {}) {
  const { pass, open } = simulate();
  const { store, asked } = await open({ answers });
  const listing = () => store.host.call("cron.list", { includeDisabled: true });
  return {
    pass,
    asked,
    store,
    checkIn: async () => checkInOf(await listing(), "main"),
    shown: async () => routinesOf(await listing(), "main").map(({ id, enabled }) => [id, enabled]),
  };
}

test("a check-in is made once, then changed and switched off", async () => {
  const config = { agents: { defaults: { userTimezone: "Europe/Paris" } } };
  const { store, asked, checkIn } = await enter({ "config.get": () => ({ config }) });
  await setCheckIn(store, "main", "off");
  expect([asked("cron.add"), asked("cron.update"), await checkIn()]).toEqual([[], [], null]);
  await setCheckIn(store, "main", "weekly");
  expect(asked("cron.add")).toMatchObject([
    {
      agentId: "main",
      schedule: { kind: "cron", expr: "0 9 * * 1", tz: "Europe/Paris", staggerMs: 600_000 },
      sessionTarget: "session:agent:main:main",
      declarationKey: expect.stringMatching(/^halvex:checkin:./),
    },
  ]);
  await setCheckIn(store, "main", "weekdays");
  expect(await checkIn()).toMatchObject({ cadence: "weekdays", hour: 9, minute: 0 });
  await setCheckIn(store, "main", "off");
  expect(await checkIn()).toMatchObject({ cadence: "off", enabled: false });
});

test("a routine is switched, run and removed", async () => {
  const { store, pass, shown } = await enter();
  await switchRoutine(store, "r2", false);
  expect(await shown()).toEqual([
    ["r2", false],
    ["r3", false],
  ]);
  await runRoutine(store, "r3");
  await pass(10_000);
  expect(await routineRuns(store, "r3")).toMatchObject([{ status: "ok" }]);
  await removeRoutine(store, "r3");
  expect(await shown()).toEqual([["r2", false]]);
});

test("a switch that a newer listing has overtaken is made by that one; what is refused for good is told", async () => {
  let meanwhile = 1;
  const { store, shown } = await enter({
    async "cron.update"(params, real) {
      // Another device is faster once.
      if (meanwhile-- > 0) await real({ id: "r3", patch: { enabled: true } });
      return real(params);
    },
  });
  await switchRoutine(store, "r2", false);
  expect(await shown()).toEqual([
    ["r2", false],
    ["r3", true],
  ]);
  await expect(switchRoutine(store, "gone", false)).rejects.toThrow("没有这个例行任务");
});
