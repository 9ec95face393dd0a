import { wait } from "../../../shared/clock.ts";
import type { World, WorldOptions } from "./contract.ts";
import { botMethods } from "./methods/bots.ts";
import { chatMethods } from "./methods/chat.ts";
import { sessionMethods } from "./methods/sessions.ts";
import type { Methods, Realm } from "./realm.ts";
import { seed } from "./seeds/seed.ts";

/** The simulated gateway, cloud service and device, fresh from its seeds. */
export function createWorld(options: WorldOptions): World {
  const { clock, latency = 0 } = options;
  const timers = new Set<() => void>();
  const began = clock.now();

  const realm: Realm = {
    ...options,
    scene: options.scene ?? "chat",
    began,
    ...seed(options.scene ?? "chat", began),
    pages: [],
    uuid: () => uuid(options.random),
    later(ms, run) {
      const cancel = clock.after(ms, () => {
        timers.delete(end);
        run();
      });
      const end = () => {
        timers.delete(end);
        cancel();
      };
      timers.add(end);
      return end;
    },
  };

  const methods: Methods = { ...chatMethods(realm), ...sessionMethods(realm), ...botMethods(realm) };

  return {
    async request(name, params) {
      const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
      if (!method) throw new Error(`unknown method: ${name}`);
      if (latency > 0) await wait(clock, latency);
      return method(params);
    },
    cloud: async () => ({ status: 404 }),
    file: () => null,
    close() {
      for (const end of [...timers]) end();
    },
  };
}

const uuid = (random: () => number): string =>
  "xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx".replace(/x/g, () => Math.floor(random() * 16).toString(16));
