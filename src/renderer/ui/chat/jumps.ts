import type { ChatLine } from "../../app/model/lines.ts";
import { quoted } from "../../app/model/quoted.ts";
import { undeleted } from "../../app/model/status.ts";
import { dayWords } from "../../app/model/time.ts";
import { isMessage, type Message } from "../../app/model/written.ts";
import type { Pin, StoreState } from "../../app/store/state.ts";
import type { PageAccess } from "../kit/page.ts";
import { attachmentsOf } from "../message/visuals.ts";
import { travel } from "./finding/journey.ts";
import type { ShowOptions, View } from "./view.ts";

const strides = { message: 10, day: 66 };

/** Lines that have just come are drawn by then. */
const drawn = () => new Promise(requestAnimationFrame);

const linesOf = ({ chat, store }: View): readonly ChatLine[] => store.snapshot().lines[chat] ?? [];

/** Those of the lines that the person has not deleted: nothing leads to the others. */
const left = ({ chat, store }: View, lines: readonly ChatLine[]): readonly ChatLine[] =>
  undeleted(lines, store.snapshot().hiddenLines[chat]);

async function show(view: View, line: string, how?: ShowOptions): Promise<void> {
  await drawn();
  view.list?.show(line, how);
}

/** The id under which a line stands here, false where it can't be reached; nothing when the person did not wait. */
async function seek(view: View, line: string): Promise<string | false | undefined> {
  const { chat, store } = view;
  if (linesOf(view).some(({ id }) => id === line)) return line;
  return travel(view, "那条消息", (signal) => store.seek(chat, line, signal));
}

const tooEarly = "这条消息太早了，没翻到。";
const deleted = "这条消息已经删除了。";
const rewritten = "这条消息和你在改写的那条一起收起来了，点「不改了」就能看到。";

/** Shows a line that was sought, or says why it can't be seen. */
async function arrive(view: View, line: string | false | undefined, how?: ShowOptions): Promise<void> {
  if (line === false) view.set({ problem: tooEarly });
  else if (!line) return;
  else if (view.store.snapshot().hiddenLines[view.chat]?.includes(line)) view.set({ problem: deleted });
  else if (view.store.outOfSight(view.chat).some(({ id }) => id === line)) view.set({ problem: rewritten });
  else await show(view, line, how);
}

/** Closes whatever stands before the conversation. */
export const uncover = (view: View): void =>
  view.set({ media: undefined, file: undefined, page: undefined, over: undefined });

/** Goes to a line that was told of above the conversation; what is no message stands at its end. */
export async function turnTo(view: View, line?: string): Promise<void> {
  uncover(view);
  await drawn();
  if (line === undefined || !view.list?.show(line, { smooth: true })) view.list?.follow();
}

/** Shows what another screen asks for, such as a line that was found by a search. */
export async function reveal(view: View, { line, at }: NonNullable<StoreState["reveal"]>): Promise<void> {
  const { store } = view;
  if (line === undefined) {
    store.endReveal(at);
    return turnTo(view);
  }
  uncover(view);
  const found = await seek(view, line);
  if (store.snapshot().reveal?.at !== at) return;
  store.endReveal(at);
  await arrive(view, found);
}

/** Leads to a pinned message: after a rewrite it may stand in another version of the chat, however recent it is. */
export async function jumpToPin(view: View, { id, at = 0 }: Pin): Promise<void> {
  const { chat, room, store } = view;
  const isThere = (lines: readonly ChatLine[]) => {
    if ([...lines, ...store.outOfSight(chat)].some((line) => line.id === id)) return true;
    const first = lines.find((line) => line.at)?.at ?? at;
    return !room && first < at ? false : undefined;
  };
  const pageBack = async (signal: AbortSignal) => {
    const found = await store.findEarlier(chat, isThere, { strides: strides.message, signal });
    const whole = !room && store.snapshot().loaded[chat] && !store.hasEarlier(chat);
    return found ?? (whole ? false : null);
  };
  const there = isThere(linesOf(view)) ?? (await travel(view, "那条消息", pageBack));
  if (there) await arrive(view, id, { smooth: true, back: true });
  else if (there === null) view.set({ problem: tooEarly });
  else if (there === false) {
    const versions = await store.branches(chat).catch(() => undefined);
    const other = !versions || versions.some(({ active }) => !active);
    view.set({ problem: `这条消息在${other ? "对话的另一个版本" : "重新开始之前的对话"}里。` });
  }
}

export async function jumpTo(view: View, line: string): Promise<void> {
  await arrive(view, await seek(view, line), { smooth: true, back: true });
}

/** Leads to the first message of a day, given as 2026-03-09, or else to the next one. */
export async function jumpToDay(view: View, day: string): Promise<void> {
  const { chat, store } = view;
  const start = new Date(`${day}T00:00`).getTime();
  const reached = (lines: readonly ChatLine[]) => {
    const first = lines.find(({ role, at }) => role !== "steps" && at);
    return (first !== undefined && first.at! < start) || undefined;
  };
  const pageBack = async (signal: AbortSignal) =>
    (await store.findEarlier(chat, reached, { strides: strides.day, signal })) ?? !store.hasEarlier(chat);
  const there = reached(linesOf(view)) ?? (await travel(view, dayWords(start), pageBack));
  if (there === undefined) return;
  if (!there) return view.set({ problem: "没翻到那一天，再试一次。" });
  const line = left(view, linesOf(view)).find(
    (line) => isMessage(line) && line.at !== undefined && line.at >= start,
  );
  if (line) await jumpTo(view, line.id);
  else view.set({ problem: store.outOfSight(chat).length > 0 ? rewritten : "那天之后还没有消息。" });
}

/** Leads from a message to the one that it answers. */
export async function showQuoted(
  view: View,
  { id, quote = "" }: { id: string; quote?: string },
  sent?: PageAccess["sent"],
): Promise<void> {
  const { chat, store } = view;
  /** The transcript calls a picture just that. */
  const filesOf = (line: Message) =>
    line.role === "user"
      ? attachmentsOf(line.files, sent?.of(chat, line)).map(({ name }) => name)
      : line.files;
  const find = (lines: readonly ChatLine[]) =>
    quoted(lines, id, quote, filesOf) ?? quoted(store.outOfSight(chat), id, quote, filesOf);
  const pageBack = async (signal: AbortSignal) =>
    (await store.findEarlier(chat, find, { strides: strides.message, signal })) ?? null;
  const line = find(linesOf(view)) ?? (await travel(view, "原消息", pageBack));
  if (line) await arrive(view, line.id, { smooth: true, back: true });
  else if (line === null) view.set({ problem: "原消息太早了，没翻到。" });
}
