import { messageOf } from "../../../shared/scrub.ts";
import type { Bot } from "../../app/model/bots.ts";
import { dayKey } from "../../app/model/time.ts";
import { chatName } from "./message-text.ts";
import type { Removal, View } from "./view.ts";

/** Has the Bot answer a message of the person anew. */
export const regenerate = ({ chat, store, attempt }: View, line: string): Promise<void> =>
  attempt(store.regenerate(chat, line), "没重新回答");

/** Puts a message of the person back into the composer. */
export const rewrite = ({ chat, store, attempt }: View, line: string): Promise<void> =>
  attempt(store.rewrite(chat, line), "没改成");

/** The Bots to which messages of this chat can go. */
export function othersOf({ chat, store }: View): Bot[] {
  const { bots, prefs } = store.snapshot();
  return bots.filter(({ id, room }) => !room && id !== chat && !prefs.hidden?.includes(id));
}

const undoMs = 6000;

/** Takes messages off the screen, and lets the person bring them back for a while. */
export function hideLines(view: View, ids: readonly string[]): void {
  if (ids.length === 0) return;
  const { chat, store } = view;
  const unsent = new Map(ids.map((id) => [id, store.withdraw(chat, id)]));
  const told = ids.filter((id) => !unsent.get(id));
  if (told.length > 0) store.hideLines(chat, told);
  const removed: Removal = {
    count: ids.length,
    unsent: told.length === 0,
    bring() {
      for (const bring of unsent.values()) bring?.();
      if (told.length > 0) store.hideLines(chat, told, false);
    },
  };
  view.set({ removed });
  setTimeout(() => {
    if (view.get().removed === removed) view.set({ removed: undefined });
  }, undoMs);
}

const doneMs = 2400;

/** Tells for a while that something was done. */
export function tellDone(view: View, done: string): void {
  view.set({ problem: done });
  setTimeout(() => view.get().problem === done && view.set({ problem: "" }), doneMs);
}

/** Hands the whole conversation out as Markdown. */
export async function exportChat(view: View, how: "save" | "copy"): Promise<void> {
  const { chat, store } = view;
  const tell = (problem: string) => view.set({ problem });
  tell("正在整理整段对话…");
  try {
    const text = await store.transcript(chat);
    let done = "整段对话已拷贝（Markdown）";
    if (how === "copy") await store.host.copy(text);
    else {
      const outcome = await store.host.saveText(`${chatName(view)} ${dayKey(Date.now())}.md`, text);
      done = outcome === "saved" ? "已导出" : "";
    }
    tellDone(view, done);
  } catch (error) {
    tell(`没导出成：${messageOf(error)}`);
  }
}
