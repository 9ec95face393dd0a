/*
 * Listens on the window while the person is inside and turns key presses into panels or a changed
 * setting. The panel is set through an updater, so a second K closes the palette that the first
 * one opened.
 */
import { useEffect } from "react";
import { isOwner } from "../../../src/shared/link.ts";
import type { Store } from "../../store/store.ts";
import type { Panel } from "./panel.ts";

/** The keys of a tablet's keyboard, with Command or Control. */
export function useKeys(
  store: Store,
  inside: boolean,
  setPanel: (next: (open?: Panel) => Panel | undefined) => void,
): void {
  useEffect(() => {
    if (!inside) return;
    const press = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey) return;
      // Read at the press, so the listener need not be renewed when the link or the settings
      // change.
      const { link, prefs } = store.snapshot();
      const key = event.key.toLowerCase();
      if (key === ",") setPanel(() => ({ kind: "settings" }));
      else if (key === "k") setPanel((open) => (open?.kind === "palette" ? undefined : { kind: "palette" }));
      else if (key === "\\") store.setPrefs({ compact: !prefs.compact });
      else if (key === "n" && link.phase === "ready" && isOwner(link)) setPanel(() => ({ kind: "new" }));
      else return;
      // Reached only by keys that did something; Control+C, say, keeps its usual meaning.
      event.preventDefault();
    };
    addEventListener("keydown", press);
    return () => removeEventListener("keydown", press);
  }, [store, inside, setPanel]);
}
