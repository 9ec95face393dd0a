import { wait } from "../../../shared/clock.ts";
import { record, records, worded } from "../../../shared/read.ts";
import type { Attachment } from "../model/attachments.ts";
import { isUnsent, type UserLine } from "../model/lines.ts";
import type { Rewriting as Mark } from "../model/out-of-sight.ts";
import { isRoom } from "../model/rooms.ts";
import { equal } from "../model/same.ts";
import { keyOf } from "../model/session-keys.ts";
import { lastWords } from "../surroundings/locks.ts";
import type { History, Rewriting, Sync, Typing, Versions } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { linkBack, linkReady, staying, wakeLink } from "./link-ready.ts";
import { filesFrom } from "./message-draft.ts";
import type { OutboxItem } from "./ops.ts";
import { isOpen } from "./outbox.ts";
import { readable } from "./paging.ts";
import { paragraphs } from "./post.ts";
import { keepRewrite, loadRewrite, loadRewrites, type Rewrite, rewriteChat } from "./saved.ts";
import type { Quote } from "./state.ts";

const incomplete = "有附件取不回来，请重新添加后再发";
const goneMeanwhile = "在改写的那条消息已经不在对话里了，写好的话会作为新消息发出去。";

/** A draft that makes room for a message that is being rewritten. */
interface Aside {
  text: string;
  reply?: Quote;
  files: readonly Attachment[];
}

export function createRewriting(store: Core & Typing & Sync & History & Versions): Rewriting {
  const { host, clock, locks, storage, work } = store;
  /** What the person was writing when an older message came back into the composer. */
  const aside = new Map<string, Aside>();
  /** By chat: the names of the files that went with that, and ended with their window. */
  const lost = new Map<string, readonly string[]>();
  /** By chat: what a cut that is under way must not lose. */
  const cuts = new Map<string, NonNullable<Rewrite["cut"]>>();

  const markOf = (chat: string): Mark | undefined => store.snapshot().rewriting[chat];
  const setMark = (chat: string, mark?: Mark): void =>
    store.patch(({ rewriting }) => ({ rewriting: { ...rewriting, [chat]: mark } }));

  /** Chats that this window cuts itself. */
  const own = new Set<string>();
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
      cut: cuts.get(chat),
      ...(text !== undefined && { aside: { text, reply, files: [...names] } }),
    });
  }

  /** A window that has ended, too, cuts no more. */
  const onceCut = (chat: string, next: () => Promise<unknown>): Promise<unknown> =>
    locks.request(`halvex.cut.${chat}`, next);

  /** Whoever cuts that chat may end before it hears whether the cut was made, and then can't send what was to follow. */
  async function followCut(chat: string): Promise<void> {
    await undefined; // the store may still be made
    // What is said meanwhile would be cut off with the rest.
    await store.silently(chat, () => onceCut(chat, async () => {}));
    await wait(clock, lastWords);
    await onceCut(chat, async () => {
      const { cut } = loadRewrite(storage, chat);
      if (!cut) return;
      const { leaf, anew, text, reply, files } = cut;
      if (leaf !== undefined) await linkBack(store);
      const made = leaf !== undefined && (await wasCut(chat, leaf));
      cuts.delete(chat);
      if (made || anew) {
        bring(chat, made ? { leaf } : (markOf(chat) ?? {}), text, reply);
        if (files.length > 0) store.loseFiles(chat, files);
      }
      keep(chat);
    });
  }

  /** That version has been left by a cut, and not only gone on from. */
  const wasCut = async (bot: string, leaf: string): Promise<boolean> =>
    (await store.branches(bot)).some((branch) => branch.leafEntryId === leaf && !branch.active);

  /** A chat that is being rewritten is so in all windows, for they share its draft. */
  function adopt(chat: string, { mark, aside: written, cut }: Rewrite): void {
    if (!own.has(chat)) {
      const known = cuts.has(chat);
      if (cut) cuts.set(chat, cut);
      else cuts.delete(chat);
      if (cut && !known) followCut(chat).catch(() => {});
    }
    if (!written) aside.delete(chat);
    else if (written.text !== aside.get(chat)?.text) aside.set(chat, { ...written, files: [] });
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
      if (files.length > 0) store.attach(chat, () => ({ files }));
      if (lost.get(chat)?.length) store.loseFiles(chat, lost.get(chat)!);
      lost.delete(chat);
      keep(chat);
    }
  });

  // What is written to the chat on another device is no part of the message that is written anew on this one.
  store.on("drafted", ({ chat, text, reply }) => {
    const { files = [] } = aside.get(chat) ?? {};
    if (text.trim() || reply || files.length > 0) aside.set(chat, { text, reply, files });
    else aside.delete(chat);
    keep(chat);
  });

  store.on("shown", ({ chat }) => {
    const mark = markOf(chat);
    if (mark?.id === undefined || own.has(chat) || store.message(chat, mark.id) !== undefined) return;
    const above = store.snapshot().lines[chat]?.some(({ id }) => id === mark.above);
    if (!above && store.hasEarlier(chat)) return;
    setMark(chat);
    store.fault(chat, goneMeanwhile);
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
    store.attach(chat, () => ({ files: [] }));
    setMark(chat, mark);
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

  return {
    async cut(bot, entry, words) {
      refuse(bot);
      const asked = askedIn(bot, entry);
      const { text = "", files = [], quote } = asked ?? {};
      const reply = quote === undefined ? undefined : { id: "", text: quote };
      const written = words ? { ...words, anew: true as const } : { text, files, reply };
      const done = () => {
        own.delete(bot);
        cuts.delete(bot);
        keep(bot);
      };
      let leaf = "";
      const cutOff = async () => {
        leaf = await store.activeLeaf(bot).catch(() => "");
        if (leaf) cuts.set(bot, { ...written, leaf });
        keep(bot);
        // Whatever ends the window now, the next one has to know what was cut off.
        if (!(await work.outbox.lasts())) throw new Error("磁盘满了，先腾出一些空间再改");
        const params = { sessionKey: keyOf(bot), agentId: bot, entryId: entry };
        try {
          return await host.call("sessions.rewind", params);
        } catch (error) {
          await restore(bot, leaf).catch(() => {});
          throw error;
        }
      };
      const cutOnceAwake = async () => {
        await wakeLink(store);
        refuse(bot);
        return store.silently(bot, cutOff);
      };
      own.add(bot);
      cuts.set(bot, written);
      keep(bot);
      try {
        // With a link the chat is held at once: no message may slip in before.
        const ready = store.snapshot().link.phase === "ready";
        const answer = ready
          ? await store.silently(bot, () => onceCut(bot, cutOff))
          : await onceCut(bot, cutOnceAwake);
        const { editorText, editorAttachments } = record(answer);
        const attachments = records(editorAttachments).map(({ mimeType, data }) => ({
          mimeType: worded(mimeType),
          data: worded(data),
        }));
        store.endBefore(bot, entry);
        unmark(bot);
        store.show(bot);
        return { leaf, got: { editorText: worded(editorText), editorAttachments: attachments }, done };
      } catch (error) {
        done();
        throw error;
      }
    },

    compose(bot, leaf, { text, quote, attachments }) {
      bring(bot, { leaf }, text, quote);
      store.attach(bot, () => ({ files: attachments }));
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
      const lines = (store.snapshot().lines[bot] ?? []).filter((line) => !isUnsent(line));
      const mark: Mark = {
        id: entry,
        last: lines.findLast(readable)?.id,
        above: lines[lines.findIndex((line) => line.id === entry) - 1]?.id,
        leaf,
      };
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
