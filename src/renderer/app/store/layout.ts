import { type Raw, string, written } from "../../../shared/read.ts";
import { primaryChanged } from "../chats/arrangement.ts";
import { createLayout } from "../chats/layout.ts";
import type { Arranging, Listing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { type Note, undertake } from "./undertakings.ts";

/** `before`: who gives its pin to the new one; by the end a listing may have told of that already. */
async function changePrimary(store: Core & Arranging, bot: string, before?: string): Promise<void> {
  await store.host.session("/session/bots/primary", { method: "POST", body: { id: bot } });
  store.setPrefs(primaryChanged({ ...store.snapshot(), defaultId: before }, bot));
  store.patch({ defaultId: bot });
}

/** Ends what another window has begun so. */
export async function goOnChangingPrimary(
  store: Core & Arranging & Listing,
  { bot, before }: Raw,
  _: Note,
  late: boolean,
): Promise<void> {
  await store.refresh();
  const there = store.snapshot().bots.some(({ id }) => id === bot);
  if (there && !late) await changePrimary(store, string(bot), written(before));
}

export const createArranging = (store: Core & Arranging): Arranging => ({
  ...createLayout(store, { quiet: store.quiet, onNews: () => store.tell("arranged", undefined) }),

  setPrimary(bot) {
    const { defaultId: before } = store.snapshot();
    return undertake(store, "primary", { bot, before }, () => changePrimary(store, bot, before));
  },
});
