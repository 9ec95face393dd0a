import { shape, texts, worded, written } from "../../../shared/read.ts";
import { quoteFrom } from "../chats/drafts.ts";
import { staying } from "../chats/link-back.ts";
import type { Attachment } from "../model/attachments.ts";
import { isUnsent, type UserLine } from "../model/lines.ts";
import type { Rewriting as Mark } from "../model/out-of-sight.ts";
import { isRoom } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { keyOf } from "../model/session-keys.ts";
import { comeIn } from "../surroundings/meant.ts";
import type { History, Rewriting, Sync, Typing, Versions } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { linkReady, refuseOffline, wakeLink } from "./link-ready.ts";
import { filesFrom } from "./message-files.ts";
import type { OutboxItem } from "./ops.ts";
import { isOpen } from "./outbox.ts";
import { readable } from "./paging.ts";
import { paragraphs } from "./post.ts";
import { keepRewrite, loadRewrite, loadRewrites, type Rewrite, readMark, rewriteChat } from "./saved.ts";
import type { Quote } from "./state.ts";
import { type Note, undertake } from "./undertakings.ts";

/** The kind of undertaking. */
export const cutting = "cut";
const readCut = shape({
  chat: worded,
  text: worded,
  reply: quoteFrom,
  files: texts,
  mark: readMark,
  /** The version before it. */
  leaf: written,
});

const incomplete = "有附件取不回来，请重新添加后再发";
const goneMeanwhile = "在改写的那条消息已经不在对话里了，写好的话会作为新消息发出去。";

/** A draft that makes room for a message that is being rewritten. */
interface Aside {
  text: string;
  reply?: Quote;
  files: readonly Attachment[];
}

export function createRewriting(store: Core & Typing & Sync & History & Versions): Rewriting {
  const { host, storage, work } = store;
  /** What the person was writing when an older message came back into the composer. */
  const aside = new Map<string, Aside>();
  /** By chat: the names of the files that went with that, and ended with their window. */
  const lost = new Map<string, readonly string[]>();
  const markOf = (chat: string): Mark | undefined => store.snapshot().rewriting[chat];
  const setMark = (chat: string, mark?: Mark): void =>
    store.patch(({ rewriting }) => ({ rewriting: { ...rewriting, [chat]: mark } }));

  for (const [chat, rewrite] of loadRewrites(storage)) {
    adopt(chat, rewrite);
    if (rewrite.aside && !store.quiet) lost.set(chat, rewrite.aside.files);
  }
  let marked = store.snapshot().rewriting;

  function keep(chat: string): void {
    const { text, reply, files = [] } = aside.get(chat) ?? {};
    const names = lost.get(chat) ?? files.map(({ name }) => name);
    keepRewrite(storage, chat, {
      mark: markOf(chat),
      ...(text !== undefined && { aside: { text, reply, files: [...names] } }),
    });
  }

  /** That version has been left by a cut, and not only gone on from. */
  const wasCut = async (bot: string, leaf: string): Promise<boolean> =>
    (await store.branches(bot)).some((branch) => branch.leafEntryId === leaf && !branch.active);

  /** A chat that is being rewritten is so in all windows, for they share its draft, though not its files. */
  function adopt(chat: string, { mark, aside: written }: Rewrite): void {
    const { files = [] } = aside.get(chat) ?? {};
    if (written || (mark && files.length > 0)) aside.set(chat, { text: "", ...written, files });
    // Their words stand in the composer again.
    else if (aside.delete(chat)) store.attach(chat, (now) => ({ files: [...now.files, ...files] }));
    if (!equal(mark, markOf(chat))) setMark(chat, mark);
  }
  store.view.onStored((key) => {
    const chat = rewriteChat(key);
    if (chat !== undefined) adopt(chat, loadRewrite(storage, chat));
  });

  store.subscribe(() => {
    const { drafts, rewriting, attached } = store.snapshot();
    const before = marked;
    marked = rewriting;
    if (before !== rewriting)
      for (const chat of Object.keys({ ...before, ...rewriting })) {
        if (before[chat] === rewriting[chat]) continue;
        keep(chat);
        store.show(chat);
      }
    for (const [chat, { text, reply, files }] of aside) {
      if (rewriting[chat] || drafts[chat]?.trim() || attached[chat]?.files.length) continue;
      aside.delete(chat);
      write(chat, text, reply);
      comeIn(chat);
      if (files.length > 0) store.attach(chat, () => ({ files }));
      if (lost.get(chat)?.length) store.loseFiles(chat, lost.get(chat)!);
      lost.delete(chat);
      keep(chat);
    }
  });

  // What is written to the chat on another device is no part of the message that is written anew on this one.
  store.on("drafted", ({ chat, text, reply }) => {
    const { files = [] } = aside.get(chat) ?? {};
    if (text.trim() || reply || files.length > 0 || lost.has(chat)) aside.set(chat, { text, reply, files });
    else aside.delete(chat);
    keep(chat);
  });

  store.on("shown", ({ chat }) => {
    const mark = markOf(chat);
    if (
      mark?.id === undefined ||
      store.snapshot().cutting[chat] ||
      store.message(chat, mark.id) !== undefined
    )
      return;
    const above = store.snapshot().lines[chat]?.some(({ id }) => id === mark.above);
    if (!above && store.hasEarlier(chat)) return;
    // Whoever cut it off here can go back to the version before.
    setMark(chat, mark.leaf === undefined ? undefined : { leaf: mark.leaf });
    if (mark.leaf === undefined) store.fault(chat, goneMeanwhile);
  });

  function write(chat: string, text: string, quote?: Quote): void {
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: text },
      replying: { ...replying, [chat]: quote },
    }));
    store.queueDraft(chat);
    store.keepDraft(chat);
  }

  /** Puts a message into the composer; what stands there makes room for it. */
  function bring(chat: string, mark: Mark, text: string, quote?: Quote): void {
    const { drafts, replying, attached } = store.snapshot();
    const written = drafts[chat] ?? "";
    const files = [...(attached[chat]?.files ?? []), ...store.takeSeeds(chat)];
    if (written.trim() || files.length > 0) {
      const before = aside.get(chat);
      aside.set(chat, {
        text: paragraphs(before?.text, written),
        reply: before?.reply ?? replying[chat],
        files: [...(before?.files ?? []), ...files],
      });
    }
    setMark(chat, mark);
    store.attach(chat, () => ({ files: [] }));
    write(chat, text, quote);
  }

  /** Takes what is being rewritten out of the composer; `given`: the words that go with it. */
  function drop(chat: string, given: string): void {
    const now = store.snapshot().drafts[chat] ?? "";
    store.setSeeds(chat, []);
    store.attach(chat, () => ({ files: [] }));
    // What the person has typed since is no part of what is given up.
    write(chat, now.startsWith(given) ? now.slice(given.length).trimStart() : now);
    unmark(chat);
  }

  /** What stands in the composer from now on is the chat's draft again. */
  function unmark(chat: string): void {
    if (!markOf(chat)) return;
    setMark(chat);
    store.queueDraft(chat);
  }

  const askedIn = (chat: string, entry: string): UserLine | undefined =>
    store.snapshot().lines[chat]?.find((line): line is UserLine => line.id === entry && line.role === "user");

  const waits = (item: OutboxItem): boolean => isOpen(item) && !item.instead;

  function refuse(bot: string): void {
    if (isRoom(bot)) throw new Error("群聊还不能改写");
    if (isBusy(store, bot)) throw new Error("它还在回，先停下来再改");
    if (store.snapshot().cutting[bot]) throw new Error("上一次还没改好，等一下再改");
    if (work.outbox.of(bot).some(waits)) throw new Error("还有消息没发出去，等发出去了再改");
  }

  /** A cut whose answer was lost may have been made: the chat goes back to the version that it had. */
  async function restore(bot: string, leaf: string): Promise<void> {
    if (!leaf) return;
    const check = staying(store);
    const look = async () => {
      await linkReady(store);
      check();
      return wasCut(bot, leaf);
    };
    // That the link has gone may be heard a moment later.
    const made = await look().catch(look);
    if (!made || isBusy(store, bot) || work.outbox.of(bot).some(waits)) return;
    await store.turnTo(bot, leaf);
    await store.load(bot);
  }

  function markAt(bot: string, entry: string): Mark {
    const lines = (store.snapshot().lines[bot] ?? []).filter((line) => !isUnsent(line));
    return {
      id: entry,
      last: lines.findLast(readable)?.id,
      above: lines[lines.findIndex((line) => line.id === entry) - 1]?.id,
    };
  }

  function refuseCut(bot: string): void {
    refuse(bot);
    refuseOffline(store);
  }

  return {
    refuseCut,
    filesAside: (chat) => aside.get(chat)?.files ?? [],

    async cut(bot, entry, words) {
      refuseCut(bot);
      const { text = "", files = [], quote } = askedIn(bot, entry) ?? {};
      const asked = { text, files, reply: quote === undefined ? undefined : { id: "", text: quote } };
      const cutOff = async (note: Note) => {
        const leaf = await store.activeLeaf(bot).catch(() => "");
        if (leaf) note({ leaf });
        // Whatever ends the window now, the next one has to know what was cut off.
        if (!(await work.outbox.lasts())) throw new Error("磁盘满了，先腾出一些空间再改");
        try {
          await host.call("sessions.rewind", { sessionKey: keyOf(bot), agentId: bot, entryId: entry });
        } catch (error) {
          await restore(bot, leaf).catch(() => {});
          throw error;
        }
      };
      const now = markOf(bot);
      // What is out of sight already can't be marked anew.
      const mark = now?.id === entry ? now : { ...markAt(bot, entry), leaf: now?.leaf };
      const about = { chat: bot, ...(words ?? asked), mark };
      // With a link the chat is held at once: no message may slip in before.
      if (store.snapshot().link.phase !== "ready") {
        await wakeLink(store);
        refuse(bot);
      }
      await store.silently(bot, () => undertake(store, cutting, about, cutOff));
      store.endBefore(bot, entry);
      unmark(bot);
      store.show(bot);
    },

    bringBack(about) {
      const { chat, leaf, mark, text, reply, files } = readCut(about);
      bring(chat, { ...mark, ...(leaf !== undefined && { leaf }) }, text, reply);
      comeIn(chat);
      if (files.length > 0) store.loseFiles(chat, files);
    },

    async rewrite(bot, entry) {
      refuse(bot);
      const { id, leaf } = markOf(bot) ?? {};
      const asked = askedIn(bot, entry);
      if (!asked) throw new Error("这条消息还没读到，等一下再改");
      // From one message to the next: the first stands in the chat again, and here only what was changed of it.
      if (id !== undefined) {
        setMark(bot);
        const text = store.snapshot().drafts[bot] ?? "";
        if (text.trim() === askedIn(bot, id)?.text.trim()) {
          store.attach(bot, () => ({ files: [] }));
          write(bot, "");
        }
      }
      const mark = { ...markAt(bot, entry), leaf };
      const message = store.message(bot, entry);
      bring(bot, mark, asked.text, asked.quote === undefined ? undefined : { id: "", text: asked.quote });
      const coming = asked.files.length;
      if (coming === 0) return;
      store.attach(bot, (now) => ({ coming: now.coming + coming }));
      const files = await filesFrom(message, host, store.uuid);
      const still = markOf(bot) === mark;
      store.attach(bot, (now) => ({
        coming: now.coming - coming,
        ...(still && { files: [...now.files, ...files] }),
      }));
      if (still && files.length < coming) store.fault(bot, incomplete);
    },

    addToDraft(chat, text, files = []) {
      const add = (before = "") => [before.trimEnd(), text].filter(Boolean).join("\n\n");
      if (!markOf(chat)) {
        if (text) store.draft(chat, add(store.snapshot().drafts[chat]));
        if (files.length > 0) store.seed(chat, [...files]);
        return;
      }
      const before = aside.get(chat);
      aside.set(chat, { ...before, text: add(before?.text), files: [...(before?.files ?? []), ...files] });
      keep(chat);
      store.keepReturned(chat);
      store.fault(chat, "这里正在改写一条消息，带过来的内容会在改完后出现。");
    },

    async cancelRewrite(bot) {
      const { leaf } = markOf(bot) ?? {};
      // What was written stays until the former version is back.
      const given = store.snapshot().drafts[bot] ?? "";
      if (leaf) await store.silently(bot, () => store.turnTo(bot, leaf));
      drop(bot, given);
      if (leaf) await store.load(bot);
      // What the person goes back to is not news.
      else if (store.snapshot().entry?.id === bot) store.patch({ entry: undefined });
    },
  };
}
