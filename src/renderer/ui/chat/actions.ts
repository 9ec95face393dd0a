import { type Bot, othersThan } from "../../app/model/bots.ts";
import { dayKey } from "../../app/model/time.ts";
import type { Acting } from "../kit/acting.ts";
import { followers } from "./again.ts";
import { chatName } from "./message-text.ts";
import type { View } from "./view.ts";

/** What a menu or a command does for the person, and says where that fails. */
export type Act = Acting["act"];

/** Has the Bot answer a message of the person anew, and says where all that followed is then. */
export function regenerate(view: View, act: Act, line: string): Promise<void> {
  const { chat, store } = view;
  const { lines, hiddenLines } = store.snapshot();
  const count = followers(lines[chat], hiddenLines[chat], line);
  const work = async () => {
    await store.regenerate(chat, line);
    const bring = () => view.set({ over: { kind: "versions" } });
    if (count > 0) view.set({ removed: { count, kept: true, bring } });
  };
  return act("regenerate", work, undefined, "没重新回答");
}

/** Puts a message of the person back into the composer. */
export const rewrite = ({ chat, store }: View, act: Act, line: string): Promise<void> =>
  act("rewrite", () => store.rewrite(chat, line), undefined, "没改成");

/** The Bots to which messages of this chat can go. */
export function othersOf({ chat, store }: View): Bot[] {
  const { bots, prefs } = store.snapshot();
  return othersThan(chat, bots, prefs.hidden);
}

/** Takes messages off the screen, and lets the person bring them back for a while. */
export function hideLines(view: View, ids: readonly string[]): void {
  if (ids.length === 0) return;
  const { chat, store } = view;
  const unsent = new Map(ids.map((id) => [id, store.withdraw(chat, id)]));
  const told = ids.filter((id) => !unsent.get(id));
  if (told.length > 0) store.hideLines(chat, told);
  view.set({
    removed: {
      count: ids.length,
      unsent: told.length === 0,
      bring() {
        for (const bring of unsent.values()) bring?.();
        if (told.length > 0) store.hideLines(chat, told, false);
      },
    },
  });
}

/** Gives up a message that did not get through, and lets the person think better of it for a while. */
export function takeBack(view: View, id: string): void {
  const { chat, store } = view;
  const bring = store.withdraw(chat, id);
  if (bring) view.set({ removed: { count: 1, unsent: true, bring } });
  else store.discard(chat, id);
}

const doneMs = 2400;

/** Tells for a while that something was done. */
export function tellDone(view: View, done: string): void {
  view.set({ problem: done });
  setTimeout(() => view.get().problem === done && view.set({ problem: "" }), doneMs);
}

/** Hands the whole conversation out as Markdown. */
export const exportChat = (view: View, act: Act, how: "save" | "copy"): Promise<void> =>
  act("export", () => handOut(view, how), undefined, "没导出成");

const collecting = "正在整理整段对话…";

async function handOut(view: View, how: "save" | "copy"): Promise<void> {
  const { chat, store } = view;
  view.set({ problem: collecting });
  try {
    const text = await store.transcript(chat);
    if (how === "copy") {
      await store.host.copy(text);
      tellDone(view, "整段对话已拷贝（Markdown）");
    } else {
      const outcome = await store.host.saveText(`${chatName(view)} ${dayKey(Date.now())}.md`, text);
      if (outcome === "saved") tellDone(view, "已导出");
    }
  } finally {
    if (view.get().problem === collecting) view.set({ problem: "" });
  }
}
