/*
 * Maps keys held with Command or Control to actions of the main window. `shortcutOf` decides from
 * the key and the store's state and returns the action without running it; `useShortcuts` listens
 * on the window and runs it. An undefined result leaves the key to the browser or the page.
 */
import { useEffect } from "react";
import { isJoined, isOwner } from "../../../shared/link.ts";
import { unread } from "../../app/model/status.ts";
import type { Panel } from "../../app/panel.ts";
import type { Store } from "../../app/store/ops.ts";
import { composing } from "../kit/keyboard.ts";
import { lies } from "../kit/layers.ts";

type SetPanel = (next: (open?: Panel) => Panel | undefined) => void;

/**
 * Yields an updater for the panel state: with the palette open, "palette" gives undefined and
 * closes it; with the settings open, it puts the palette in their place.
 */
const toggled =
  (kind: "palette" | "keys") =>
  (open?: Panel): Panel | undefined =>
    open?.kind === kind ? undefined : { kind };

function toggleSeen(store: Store, chat: string): void {
  const { lines, seen } = store.snapshot();
  if (unread(lines[chat], seen[chat]) > 0) store.markSeen(chat);
  else store.markUnread(chat);
}

/** What a key with Command or Control does in the main window; nothing for a key that it leaves alone. */
export function shortcutOf(
  { key, shiftKey }: Pick<KeyboardEvent, "key" | "shiftKey">,
  store: Store,
  setPanel: SetPanel,
): (() => void) | undefined {
  const { link, selection, prefs } = store.snapshot();
  // Settings come before the check of the link, so they open without a joined gateway too.
  if (key === ",") return () => setPanel(() => ({ kind: "settings" }));
  if (!isJoined(link)) return undefined;
  // Shift or Caps Lock turns "k" into "K"; both must lead to the same case.
  switch (key.toLowerCase()) {
    case "k":
      return () => setPanel(toggled("palette"));
    case "/":
      return () => setPanel(toggled("keys"));
    case "\\":
      return () => store.setPrefs({ compact: !prefs.compact });
    case "u":
      return shiftKey && selection !== undefined ? () => toggleSeen(store, selection) : undefined;
    case "n":
      // New Bots and rooms need more than a joined link: it must be ready and the person its
      // owner.
      return link.phase === "ready" && isOwner(link)
        ? () => setPanel(() => ({ kind: shiftKey ? "room" : "new" }))
        : undefined;
    default:
      return undefined;
  }
}

/** The main window's shortcuts. */
export function useShortcuts(store: Store, setPanel: SetPanel): void {
  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      // Keys pressed while an input method is composing belong to it.
      if (!(event.metaKey || event.ctrlKey) || composing(event)) return;
      const act = shortcutOf(event, store, setPanel);
      if (!act) return;
      event.preventDefault();
      // While a question lies over the window the shortcut does nothing, yet the browser's own
      // action for the key is held back as well.
      if (!lies("question")) act();
    };
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, [store, setPanel]);
}
