import type { ChatLine } from "../../app/model/lines.ts";
import { plain } from "../../app/model/text.ts";
import type { StoreState } from "../../app/store/state.ts";
import type { View } from "./view.ts";

const mostPages = 10;

/** Lines that have just come are drawn by then. */
const drawn = () => new Promise(requestAnimationFrame);

/** Shows the line that another screen asks for, such as one that was found by a search. */
export async function reveal(view: View, { line, at }: NonNullable<StoreState["reveal"]>): Promise<void> {
  const { chat, store } = view;
  const found = await store.seek(chat, line);
  if (store.snapshot().reveal?.at !== at) return;
  store.endReveal(at);
  if (!found) return view.set({ problem: "这条消息太早了，没翻到。" });
  await drawn();
  view.list?.show(line);
}

/** Where a mark stood in a text, its quote may have a blank or none. */
const letters = (text: string): string => plain(text).replaceAll(" ", "");

/** Leads from a message to the one that it answers. */
export async function showQuoted(
  view: View,
  { id, quote = "" }: { id: string; quote?: string },
): Promise<void> {
  const { chat, store } = view;
  const words = letters(quote).replace(/…$/, "");
  if (!words) return;
  const find = () => quoted(store.snapshot().lines[chat] ?? [], id, words);
  let line = find();
  for (let page = 0; page < mostPages && !line && store.hasEarlier(chat); page++) {
    await store.loadEarlier(chat);
    line = find();
  }
  if (!line) return view.set({ problem: "原消息太早了，没翻到。" });
  await drawn();
  view.list?.show(line.id, { back: true });
}

/** The last message before the answer that begins with these words, or has them in it: a part can be quoted, too. */
export function quoted(lines: readonly ChatLine[], answer: string, words: string): ChatLine | undefined {
  const at = lines.findIndex(({ id }) => id === answer);
  const before = (at < 0 ? lines : lines.slice(0, at)).flatMap((line) =>
    line.role === "user" || line.role === "bot"
      ? { line, text: letters(line.text || line.files.join("、")) }
      : [],
  );
  const found =
    before.findLast(({ text }) => text.startsWith(words)) ??
    before.findLast(({ text }) => text.includes(words));
  return found?.line;
}
