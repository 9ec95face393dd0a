import { expect, test } from "vitest";
import { wait } from "../../shared/clock.ts";
import type { CallGateway, Params } from "../../shared/methods.ts";
import { unheard } from "../../shared/unheard.ts";
import { heldClock } from "../demo/world/held-clock.ts";
import { createWorld } from "../demo/world/world.ts";
import { changeConfig, readConfig } from "./configuration.ts";

type Written = Params<"config.patch">[0];

/** The simulated gateway; what `meddle` does comes before each write, and may fail in its place. */
function gateway(meddle: (write: () => Promise<unknown>, written: Written) => Promise<unknown>) {
  const clock = heldClock(0);
  const world = createWorld({ clock, random: () => 0.5, emit() {} });
  const written: Written[] = [];
  let awayUntil = 0;
  const ask = async (method: string, params: Record<string, unknown> = {}) => {
    if (clock.now() < awayUntil) throw new Error("还没连上云电脑");
    const answer = () => world.request(method, params);
    if (method !== "config.patch") return answer();
    written.push(params as unknown as Written);
    return meddle(answer, params as unknown as Written);
  };
  return {
    tools: { clock, host: { call: ask as CallGateway } },
    written,
    elsewhere: (raw: object) => world.request("config.patch", { raw: JSON.stringify(raw), note: "" }),
    restart() {
      awayUntil = clock.now() + 20_000;
      throw new Error("连接断了");
    },
    async settle<T>(work: Promise<T>): Promise<T> {
      let open = true;
      const done = work.finally(() => {
        open = false;
      });
      done.catch(() => {});
      for (let round = 0; open && round < 2000; round++) {
        for (let turn = 0; turn < 20; turn++) await Promise.resolve();
        clock.pass(100);
      }
      return done;
    },
  };
}

const binding = (agentId: string) => ({ agentId, match: { channel: "telegram", accountId: agentId } });

test("a change that depends on the configuration is worked out anew when somebody else wrote first", async () => {
  let others = 2;
  const one = gateway(async (write) => {
    if (others-- > 0) await one.elsewhere({ bindings: [binding(`other-${others}`)] });
    return write();
  });
  await changeConfig(
    one.tools,
    "接给 digest",
    ({ bindings }) => ({ bindings: [...(bindings as never[]), binding("digest")] }),
    ["bindings"],
  );
  const { config } = await readConfig(one.tools.host);
  expect(config.bindings).toEqual([binding("other-0"), binding("digest")]);
  expect(one.written.map(({ note, baseHash }) => [note, baseHash])).toEqual([
    ["Halvex：接给 digest", "c1"],
    ["Halvex：接给 digest", "c2"],
    ["Halvex：接给 digest", "c3"],
  ]);
});

test.each([
  ["after it wrote", true, 1],
  ["before it wrote", false, 2],
])("a gateway that restarts %s is waited for, and has the change once", async (_, wrote, writes) => {
  let first = true;
  const one = gateway(async (write) => {
    if (wrote || !first) await write();
    if (first) {
      first = false;
      one.restart();
    }
  });
  const change = { agents: { defaults: { userTimezone: "Asia/Shanghai" } } };
  await one.settle(changeConfig(one.tools, "通用设置", change));
  expect(one.written).toHaveLength(writes);
  expect((await readConfig(one.tools.host)).config.agents).toMatchObject(change.agents);
});

test("a change of which the gateway has not heard as the link broke is asked for again", async () => {
  let lost = 1;
  const one = gateway(async (write) => {
    if (lost-- > 0) throw new Error(`连接断了，${unheard}`);
    return write();
  });
  await changeConfig(one.tools, "通用设置", { agents: { defaults: { userTimezone: "Europe/Paris" } } });
  expect(one.written).toHaveLength(2);
});

test("a refusal is told in the gateway's words, and not tried again", async () => {
  const one = gateway(async () => {
    throw new Error("missing scope: operator.admin");
  });
  await expect(changeConfig(one.tools, "通用设置", { mcp: null })).rejects.toThrow("missing scope");
  expect(one.written).toHaveLength(1);
});

test("a change that waits for the gateway's return undoes no later one", async () => {
  let lost = 1;
  const one = gateway(async (write) => (lost-- > 0 ? one.restart() : write()));
  const zone = (userTimezone: string) =>
    changeConfig(one.tools, "时区", { agents: { defaults: { userTimezone } } });
  const first = zone("Asia/Tokyo");
  // The gateway is back, and the first change is yet to notice.
  await one.settle(wait(one.tools.clock, 20_200));
  await one.settle(Promise.all([first, zone("Europe/Paris")]));
  const { config } = await readConfig(one.tools.host);
  expect(config.agents).toMatchObject({ defaults: { userTimezone: "Europe/Paris" } });
});
