import { cut } from "../../../shared/read.ts";
import type { Approval, TrayItem } from "../../../shared/records.ts";
import { stillOpen } from "../../app/model/approvals.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { undeleted } from "../../app/model/status.ts";
import { type Stuck, tellingOf, threadWords, toldTables } from "../../app/model/telling.ts";
import { plain } from "../../app/model/text.ts";
import type { Store } from "../../app/store/ops.ts";

const rests = 400;
const longest = 80;

const previews = new WeakMap<readonly ChatLine[], string>();

/** The last that a Bot wrote there, looked up once for each list of lines. */
function previewOf(lines: readonly ChatLine[]): string {
  const known = previews.get(lines);
  if (known !== undefined) return known;
  const last = lines.findLast((line) => line.role === "bot");
  const preview = last ? cut(plain(last.text), longest) : "";
  previews.set(lines, preview);
  return preview;
}

const stuckWords: Partial<Record<Stuck, string>> = { unsent: "消息没发出去", missed: "没等到你批准" };

/** The entries that wait for the person or have news, but for the chat that they are looking at. */
function trayItems(store: Store): TrayItem[] {
  const state = store.snapshot();
  const { bots, lines, hiddenLines, approvals, selection } = state;
  const owned = new Map<string | undefined, Approval[]>();
  for (const approval of stillOpen(approvals, store.clock.now())) {
    const owner = store.ownerOf(approval.sessionKey);
    owned.set(owner, [...(owned.get(owner) ?? []), approval]);
  }
  const looking = store.view.focused() ? selection : undefined;
  return bots.flatMap(({ id, name }): TrayItem[] => {
    if (id === looking) return [];
    const telling = tellingOf(state, id, owned.get(id));
    const unread = id === selection ? 0 : telling.unread;
    const waiting = telling.waits ?? stuckWords[telling.stuck?.why ?? "failed"];
    if (unread === 0 && waiting === undefined) return [];
    const { thread } = telling;
    const preview = thread
      ? cut(threadWords(thread) + thread.title, longest)
      : previewOf(undeleted(lines[id], hiddenLines[id]));
    return [{ id, name, unread, ...(waiting !== undefined && { waiting }), ...(preview && { preview }) }];
  });
}

const told = ["bots", "approvals", "selection", ...toldTables] as const;

/** Keeps the shell's tray at what the chats have to tell, until the answer is called. */
export function reportTray(store: Store, page: EventTarget = window): () => void {
  let last = store.snapshot();
  let cancel: (() => void) | undefined;
  const soon = () => {
    cancel?.();
    cancel = store.clock.after(rests, () => {
      store.host.reportTray(trayItems(store)).catch(() => {});
    });
  };
  const unsubscribe = store.subscribe(() => {
    const before = last;
    last = store.snapshot();
    if (told.some((name) => before[name] !== last[name])) soon();
  });
  // Which chat is left out depends on whether the person is here.
  for (const name of ["focus", "blur"]) page.addEventListener(name, soon);
  soon();
  return () => {
    unsubscribe();
    cancel?.();
    for (const name of ["focus", "blur"]) page.removeEventListener(name, soon);
  };
}
