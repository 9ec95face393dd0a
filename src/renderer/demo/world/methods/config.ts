/*
 * Answers the config, channel status and channel pairing calls from state held in memory. The
 * configuration lives on the shared realm, while the revision counter and the waiting requests
 * live in this closure.
 */
import { merged } from "../../../../shared/merged.ts";
import { list, record } from "../../../../shared/read.ts";
import type { Methods, Params, Realm } from "../realm.ts";
import { seedPairing } from "../seeds/config.ts";
import { minute } from "../seeds/names.ts";

export function configMethods(realm: Realm): Methods {
  let revision = 1;
  let waiting = [{ ...seedPairing, expiresAt: realm.began + 50 * minute }];
  const hash = () => `c${revision}`;

  function settlePairing({ requestId }: Params) {
    waiting = waiting.filter((one) => one.requestId !== requestId);
    return { requests: waiting };
  }

  return {
    "config.get": () => ({ hash: hash(), config: realm.config }),

    "config.patch"({ raw, baseHash, replacePaths }) {
      // A caller that sends no hash skips the check. One patch takes the hash from c1 to c2, so a
      // second patch based on c1 throws.
      if (baseHash !== undefined && baseHash !== hash()) throw new Error("设置刚刚在别处改过了，再试一次");
      // Malformed JSON throws here, before the configuration or the revision has changed.
      const change: unknown = JSON.parse(typeof raw === "string" ? raw : "{}");
      realm.config = merged(realm.config, record(change), list(replacePaths));
      revision += 1;
      return {};
    },

    "channels.status": () => ({
      channelAccounts: Object.fromEntries(
        Object.entries(record(realm.config.channels)).map(([kind, channel]) => [
          kind,
          Object.entries(record(record(channel).accounts)).map(([accountId, account]) => {
            // An account without the field counts as on; only an explicit false turns it off.
            const on = record(account).enabled !== false;
            return { accountId, configured: true, enabled: on, running: on, connected: on };
          }),
        ]),
      ),
    }),

    "channels.pairing.list": () => ({ requests: waiting }),
    "channels.pairing.approve": settlePairing,
    "channels.pairing.dismiss": settlePairing,
  };
}
