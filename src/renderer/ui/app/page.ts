/*
 * Adapts a `Store` to the `Page` that shared parts of the interface use, with getters that take a
 * fresh snapshot at each call and `route` to follow links.
 */
import { favorites } from "../../app/page/reactions.ts";
import { sentFiles } from "../../app/page/sent.ts";
import { keepThumb, thumbOf } from "../../app/page/thumbs.ts";
import { route } from "../../app/route.ts";
import type { Store } from "../../app/store/ops.ts";
import type { Page } from "../kit/page.ts";

/** A desktop window, for the parts that it shares with other pages. */
export const pageOf = ({ host, subscribe, snapshot, peek }: Store): Page => ({
  host,
  link: { subscribe, get: () => snapshot().link },
  bots: { subscribe, get: () => snapshot().bots },
  emojis: favorites,
  sent: sentFiles,
  thumbs: { thumbOf, keepThumb },
  follow: route,
  // The preview belongs to the chat selected at the time of the call; without one, the call does
  // nothing.
  preview(source) {
    const { selection } = snapshot();
    if (selection !== undefined) peek(selection, source);
  },
});
