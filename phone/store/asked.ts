import { ask } from "../../src/renderer/app/chats/ask.ts";
import { parseRoomKey, roomId } from "../../src/renderer/app/model/rooms.ts";
import { idOf } from "../../src/renderer/app/model/session-keys.ts";
import { isOwner } from "../../src/shared/link.ts";
import { list, number, record, string } from "../../src/shared/read.ts";
import type { GatewayEvent } from "../../src/shared/records.ts";
import type { Core } from "./core.ts";

/** What a computer of the person's asks them for a Bot. A yes is given there. */
export interface Asked {
  id: string;
  chat: string;
  /** Names the computer, too. */
  title: string;
}

export function createAsked(core: Core) {
  const { clock, snapshot, patch } = core;

  const drop = (id: unknown) => patch(({ asked }) => ({ asked: asked.filter((one) => one.id !== id) }));

  function raise(question: unknown): void {
    const { id, expiresAtMs, request } = record(question);
    const { pluginId, title, sessionKey } = record(request);
    const key = string(sessionKey);
    const seat = parseRoomKey(key);
    const chat = seat ? roomId(seat.gid) : idOf(key);
    if (pluginId !== "halvex-mac" || !chat || !isOwner(snapshot().link)) return;
    drop(id);
    patch(({ asked }) => ({ asked: [...asked, { id: string(id), chat, title: string(title) }] }));
    // Nobody tells of a question that has run out.
    const ends = number(expiresAtMs);
    if (ends !== undefined) clock.after(Math.max(0, ends - clock.now()), () => drop(id));
  }

  return {
    hearAsked(event: GatewayEvent["event"], payload: unknown): void {
      if (event === "plugin.approval.requested") raise(payload);
      if (event === "plugin.approval.resolved") drop(record(payload).id);
    },

    /** The link is there: what was asked and answered meanwhile, nobody repeats. */
    async readAsked(): Promise<void> {
      patch({ asked: [] });
      for (const question of list(await ask(core, "plugin.approval.list"))) raise(question);
    },
  };
}
