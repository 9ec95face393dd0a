/*
 * Connects MCP servers and inlets as undertakings, and supplies the functions that carry on one
 * which another window left half done. Each undertaking notes a name at its start, and adds what
 * was stored as soon as that is reported. The second half reads those same notes: it waits for the
 * gateway, does the remaining step, or leaves a fault telling the person to begin again. So a
 * field noted in one half must keep its name in the other.
 */
import { namedTexts, type Raw, record, string } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import type { Connecting, Listing, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type GoOn, undertake } from "./undertakings.ts";

// The cloud service keeps a token, the gateway starts anew to learn it, and only then may the configuration name it. The
// token itself is noted nowhere.

const forServers = () => import("../servers.ts");
const forInlets = () => import("../inlets.ts");

export const createConnecting = (store: Core): Connecting => ({
  addServer: (typed) =>
    undertake(store, "server", { name: typed.name }, async (note) => {
      const { addWithToken } = await forServers();
      await addWithToken(store, typed, (stored) => note({ stored }));
    }),

  connectInlet: (bot, kind, values) =>
    undertake(store, "inlet", { bot: bot.id, name: kind.name }, async (note) => {
      const { connectInlet } = await forInlets();
      const { place } = store.snapshot().link;
      return connectInlet(store, place, bot, kind, values, (stored) => note({ stored }));
    }),
});

/** Ends what another window has begun so. */
export function connectingGoesOn(store: Core & Listing & Typing): Record<string, GoOn> {
  /** Does the rest where the tokens are stored, or tells the person what to do anew. */
  async function finish(stored: Raw, late: boolean, rest: () => Promise<unknown>, anew: string) {
    // Stays empty unless something throws below, so the fault names a cause only when there is
    // one.
    let why = "";
    // Without a note of what was stored there is nothing to go on with, so this case goes straight
    // to the fault, as a late one does.
    if (!late && Object.keys(stored).length > 0) {
      const { gatewayReturns } = await import("../configuration.ts");
      try {
        // The await matters: without it a rejection of rest would pass by the catch and never
        // reach the fault.
        if (await gatewayReturns(store)) return await rest();
      } catch (error) {
        why = `：${messageOf(error)}`;
      }
    }
    const { selection } = store.snapshot();
    if (selection !== undefined) store.fault(selection, `${anew}${why}`);
  }

  return {
    async server({ name, stored }, _, late) {
      const { id, url, env } = record(stored);
      const rest = async () =>
        (await forServers()).writeServer(store, { id: string(id), url: string(url), env: string(env) });
      const anew = `MCP 服务器「${string(name)}」上次没加完，要在「连接应用」里再添加一次`;
      await finish(record(stored), late, rest, anew);
    },

    async inlet({ bot: agent, name, stored }, _, late) {
      // The Bot is looked up by id in the list, so the list is brought up to date first. If the
      // Bot is missing even then, this ends without a word.
      await store.refresh();
      const bot = store.snapshot().bots.find(({ id }) => id === agent);
      if (!bot) return;
      const { account, tokens } = record(stored);
      const rest = async () => {
        const { inletKinds, openInlet } = await forInlets();
        // The note holds the kind's name, not its id. A name that fits no kind throws here, inside
        // the try of finish, and so ends as a fault.
        const kind = inletKinds.find((one) => one.name === name)!.id;
        const inlet = { bot, kind, account: string(account), tokens: namedTexts(tokens) };
        await openInlet(store, store.snapshot().link.place, inlet);
      };
      const anew = `「${bot.name}」上次没接完 ${string(name)}，要在它的资料里再接入一次`;
      await finish(record(stored), late, rest, anew);
    },
  };
}
