/*
 * Builds the right-button menu for a clicked spot and carries out what is chosen from it. For each
 * window opened after the installation, a click is turned into up to four groups of items, and the
 * menu pops up only if at least one item came out. Browsing and copying text go through the
 * desktop, while saving first loads the media, then asks for a path, then writes. Nothing is kept
 * between clicks: the items close over the spot they were built from.
 */
import { join } from "node:path";
import type { Desktop, MenuItem, Spot, Window } from "../desktop/desktop.ts";
import { saveForeign } from "../files/save.ts";
import type { Fetch } from "../net/fetch.ts";
import { mediaAt, proposedName } from "./media.ts";

interface SpotActions {
  browse(url: string): void;
  copy(text: string): void;
  /** Stores the picture or video where the person wants it. */
  save(): void;
}

const suggested = 5;

function linkItems({ link }: Spot, { browse, copy }: SpotActions): MenuItem[] {
  // Only web and mail addresses get items, in any letter case; a javascript: link yields an empty
  // group.
  if (!/^(https?|mailto):/i.test(link)) return [];
  // The browser gets the link whole, but a copied mail link loses its scheme: mailto:x is copied
  // as x.
  return [
    { label: "打开链接", run: () => browse(link) },
    { label: "复制链接地址", run: () => copy(link.replace(/^mailto:/i, "")) },
  ];
}

function mediaItems({ media, source, copyPicture }: Spot, { copy, save }: SpotActions): MenuItem[] {
  if (!source || source.startsWith("halvex-favicon:")) return [];
  if (media === "video") return [{ label: "存储视频…", run: save }];
  if (media !== "image") return [];
  // A picture from a data: or blob: address gets two items instead of three, as its address is
  // offered for copying only when it is a web one.
  return [
    { label: "复制图片", run: copyPicture },
    { label: "存储图片…", run: save },
    ...(/^https?:/i.test(source) ? [{ label: "复制图片地址", run: () => copy(source) }] : []),
  ];
}

function spellingItems({ editable, misspelt, suggestions, correct, learn }: Spot): MenuItem[] {
  if (!editable || !misspelt) return [];
  // Suggestions keep their order and stop after five, so a sixth is dropped. The item for learning
  // the word is there even without any suggestion.
  return [
    ...suggestions.slice(0, suggested).map((word) => ({ label: word, run: () => correct(word) })),
    { label: "学习拼写", run: () => learn(misspelt) },
  ];
}

function editItems({ editable, can, selection }: Spot): MenuItem[] {
  const copy = { label: "复制", role: "copy", keys: "CommandOrControl+C" } as const;
  // Outside an editable field, copying is the only edit offered, and a selection of mere white
  // space counts as none.
  if (!editable) return selection.trim() ? [copy] : [];
  return [
    { label: "撤销", role: "undo", keys: "CommandOrControl+Z", enabled: can.undo },
    { label: "重做", role: "redo", keys: "Shift+CommandOrControl+Z", enabled: can.redo },
    "separator",
    { label: "剪切", role: "cut", keys: "CommandOrControl+X", enabled: can.cut },
    { ...copy, enabled: can.copy },
    { label: "粘贴", role: "paste", keys: "CommandOrControl+V", enabled: can.paste },
    { label: "全选", role: "selectAll", keys: "CommandOrControl+A", enabled: can.selectAll },
  ];
}

/** What can be done with the spot that was clicked; empty when there is nothing. */
export function contextMenu(spot: Spot, actions: SpotActions): MenuItem[] {
  // Empty groups must go before the separators are placed: the index then counts only groups that
  // remain, so the menu never opens with a separator or has two in a row between groups.
  return [linkItems(spot, actions), mediaItems(spot, actions), spellingItems(spot), editItems(spot)]
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index > 0 ? ["separator" as const, ...group] : group));
}

type Saving = Pick<Desktop, "saveDialog" | "downloads">;

async function save(desktop: Saving, window: Window, spot: Spot, fetch: Fetch): Promise<void> {
  const media = await mediaAt(spot, fetch);
  // Without media, or with zero bytes, it ends here, before any dialog is shown.
  if (!media?.bytes.length) return;
  const path = join(desktop.downloads, proposedName(spot, media.type));
  const chosen = await desktop.saveDialog({ path, window });
  if (chosen) await saveForeign(chosen, media.bytes);
}

/** Gives the pages of every window from now on a menu for the right button. */
export function installContextMenu(desktop: Desktop, fetch: Fetch): void {
  desktop.on("opened", (window) =>
    window.on("contextMenu", (spot) => {
      const items = contextMenu(spot, {
        browse: (url) => void desktop.browse(url),
        copy: (text) => void desktop.clipboard.writeText(text),
        save: () => {
          // The menu item doesn't wait for the saving, so a failed load or write has to be caught
          // here or it would become an unhandled rejection.
          save(desktop, window, spot, fetch).catch((error: Error) =>
            console.error("[menu] not saved:", error.message),
          );
        },
      });
      if (items.length > 0) spot.popUp(items);
    }),
  );
}
