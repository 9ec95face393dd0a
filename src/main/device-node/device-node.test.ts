import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { until } from "../../../test/until.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { LinkState } from "../../shared/records.ts";
import { SealedKeyStore } from "../link/key-store.ts";
import { NodeLink, type NodeTools } from "./device-node.ts";

/** A Mac whose gateway refuses everything that it is asked. */
async function mac(state: Partial<LinkState>) {
  const folder = mkdtempSync(join(tmpdir(), "halvex-node-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const clock = heldClock(0);
  const call = vi.fn(async () => {
    throw new Error("正忙");
  });
  const told: string[] = [];
  const vault = new SealedKeyStore(folder, { ready: Promise.resolve(), sealing: null });
  await setImmediate();
  const node = new NodeLink({
    link: { place: "cloud", session: { descriptor: {} }, state: { phase: "ready", ...state }, call },
    vault,
    gateway: { clock },
    mac: true,
    state: (status: string) => told.push(status),
  } as unknown as NodeTools);
  return { node, clock, call, told };
}

test("a Mac that was not let in tries again by itself, less and less often, until it is told to stop", async () => {
  const { node, clock, call, told } = await mac({});
  await node.attach();
  expect(told).toEqual(["connecting", "failed"]);
  for (const [ms, tries] of [
    [30_000, 2],
    [30_000, 2],
    [30_000, 3],
  ] as const) {
    clock.pass(ms);
    await until(() => expect([call.mock.calls.length, told.at(-1)]).toEqual([tries, "failed"]));
  }
  await node.detach();
  clock.pass(3_600_000);
  expect(call).toHaveBeenCalledTimes(3);
});

test("a member's Mac waits for the owner", async () => {
  const { node, clock, call, told } = await mac({ access: "limited" });
  await node.attach();
  clock.pass(3_600_000);
  expect([told, call.mock.calls]).toEqual([["connecting", "failed"], []]);
});
