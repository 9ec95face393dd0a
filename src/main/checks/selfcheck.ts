import { randomUUID } from "node:crypto";
import { record, string } from "../../shared/read.ts";
import type { GatewayEvent } from "../../shared/records.ts";
import { defaultBot, json, logger, type Tools } from "./tools.ts";

interface SelfCheckSetting extends Omit<Tools, "ended"> {
  showQuick(): void;
  /** Loads the checks that take more than a message. */
  checks(): Promise<typeof import("./checks.ts")>;
}

interface SelfCheck {
  /** This computer is within the Bots' reach. */
  online(): void;
  hear(event: GatewayEvent): void;
}

const settling = 3000;

const connectionCheck =
  '这是一次连接自检。请调用 nodes 工具，在用户的 Mac 上执行命令 shell.wait，参数 {"jobId": "selftest-none"}，然后把返回的原话告诉我。不要做别的。';

/**
 * For whoever develops this: HALVEX_SELFTEST names one check that runs once against the gateway that is joined, and
 * tells on the console what it saw. Any other text than a check's name goes to the first Bot as a message.
 */
export function createSelfCheck({ checks, showQuick, ...given }: SelfCheckSetting): SelfCheck {
  const { call, clock, environment } = given;
  const wanted = environment.HALVEX_SELFTEST;
  const say = logger(given.log, "selftest");
  const waiting = new Map<string, () => void>();
  let begun = false;

  const tools: Tools = {
    ...given,
    ended: (sessionKey, most) =>
      new Promise((done) => {
        const cancel = clock.after(most, done);
        waiting.set(sessionKey, () => {
          cancel();
          done();
        });
      }),
  };

  async function run(): Promise<void> {
    if (!wanted || begun) return;
    begun = true;
    if (wanted === "quick") return showQuick();
    if (/^(watch|group|room|react|card)$/.test(wanted)) {
      const all = await checks();
      await all.clearLeftovers(call);
      return all[wanted as "watch" | "group" | "room" | "react" | "card"](tools);
    }
    const agentId = await defaultBot(call);
    say("send to", agentId);
    await call("chat.send", {
      sessionKey: `agent:${agentId}:main`,
      agentId,
      message: wanted === "1" ? connectionCheck : wanted,
      idempotencyKey: randomUUID(),
    });
  }

  return {
    online() {
      if (wanted) clock.after(settling, () => void run().catch((error) => say("failed", String(error))));
    },
    hear({ event, payload }) {
      if (!wanted) return;
      const { state, sessionKey, stream, data, errorMessage } = record(payload);
      if (event === "agent" && stream === "tool") {
        const { phase, name, args, result } = record(data);
        say("tool", phase, name, json(args ?? result ?? "", 300));
      }
      if (event !== "chat") return;
      if (state === "final") say("final");
      if (state === "error") say("error", errorMessage);
      if (state !== "final" && state !== "error" && state !== "aborted") return;
      waiting.get(string(sessionKey))?.();
      waiting.delete(string(sessionKey));
    },
  };
}
