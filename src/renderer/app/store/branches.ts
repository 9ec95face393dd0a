import { wait } from "../../../shared/clock.ts";
import { readBranch } from "../../../shared/methods/chats.ts";
import { list, many, type Raw, record, records, worded } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { messageKey } from "../chats/feed.ts";
import { askHistory, pagesOf } from "../chats/transcript-pages.ts";
import type { Attachment } from "../model/attachments.ts";
import { parseHistory } from "../model/history.ts";
import type { ChatLine, Mention, UserLine } from "../model/lines.ts";
import { handoverMessage } from "../model/notices.ts";
import { isRoom } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { undeleted } from "../model/status.ts";
import { cleanUser, uploadsIn } from "../model/text.ts";
import { dayKey } from "../model/time.ts";
import { withOutbox } from "./arrivals.ts";
import type { Branches, History, Rooms, Sending, Sync, Typing } from "./concerns.ts";
import { type Core, isBusy } from "./core.ts";
import { linkReady, staying } from "./link-ready.ts";
import type { Rewound } from "./ops.ts";
import { isOpen } from "./outbox.ts";
import { post } from "./post.ts";
import { keepRewrite, loadRewrite, loadRewrites, type Rewrite, rewriteChat } from "./saved.ts";
import type { Quote } from "./state.ts";
import { transcriptText } from "./transcript-text.ts";

/** What a window wrote just before its end may still be on its way to the others. */
const lastWords = 500;
const handover = { longest: 180_000, every: 2500 };
const dayPages = { most: 40, limits: { limit: 1000, maxChars: 4000, toolResultMaxChars: 1 } };
const exportPages = { most: 30, limits: { limit: 200, maxChars: 40_000, toolResultMaxChars: 200 } };

const toolCalls = new Set<unknown>(["toolCall", "tool_use", "toolUse"]);

/** A Bot's last word, behind which no tool is at work. */
const isLastWord = (message: Raw): boolean =>
  message.role === "assistant" && !list(message.content).some((part) => toolCalls.has(record(part).type));

/** A message as it can be sent again. */
interface Draft {
  text: string;
  quote?: Quote;
  attachments: Attachment[];
  mentions?: Mention[];
}

/** A draft that makes room for a message that is being rewritten. */
interface Aside {
  text: string;
  reply?: Quote;
  files: readonly Attachment[];
}

/** How a transcript calls a picture without a name. */
const anyPicture = "图片";

const endingOf = (mimeType: string): string => {
  const subtype = mimeType.slice(mimeType.indexOf("/") + 1);
  return (subtype === "jpeg" ? "jpg" : subtype).replace(/[^a-z\d]/gi, "") || "bin";
};

export function createBranches(store: Core & Typing & Sync & History & Rooms & Sending & Branches): Branches {
  const { host, clock } = store;
  /** What the person was writing when an older message came back into the composer. */
  const aside = new Map<string, Aside>();
  /** By chat: the names of the files that went with that, and ended with their window. */
  const lost = new Map<string, readonly string[]>();
  /** By chat: the version that it has until a cut is made, and what that is to bring back. */
  const uncut = new Map<string, Pick<Rewrite, "uncut" | "asked">>();
  for (const [chat, rewrite] of loadRewrites(store.storage)) {
    const { uncut: before, leaf = before } = rewrite;
    adopt(chat, { ...rewrite, leaf });
    if (rewrite.aside && !store.quiet) lost.set(chat, rewrite.aside.files);
    if (before !== undefined) seeWhetherCut(chat, before, rewrite.asked).catch(() => {});
  }
  let marked = store.snapshot().rewriting;

  function keep(chat: string): void {
    const { leaf } = store.snapshot().rewriting[chat] ?? {};
    const { text, reply, files = [] } = aside.get(chat) ?? {};
    const names = lost.get(chat) ?? files.map(({ name }) => name);
    keepRewrite(store.storage, chat, {
      leaf,
      ...uncut.get(chat),
      aside: text === undefined ? undefined : { text, reply, files: [...names] },
    });
  }

  /** A window that has ended, too, cuts no more. */
  function onceCut(chat: string, next: () => Promise<unknown> = async () => {}): Promise<unknown> {
    return store.locks.request(`halvex.cut.${chat}`, next);
  }

  /** A window may have ended before it heard whether a cut was made; if so, the way back leads to what was cut off. */
  async function seeWhetherCut(chat: string, leaf: string, asked = ""): Promise<void> {
    await silent(chat, () => onceCut(chat));
    await wait(clock, lastWords);
    if (loadRewrite(store.storage, chat).uncut !== leaf) return;
    await linkReady(store);
    const now = await activeLeaf(chat);
    const { rewriting, drafts } = store.snapshot();
    if (rewriting[chat]?.leaf !== leaf) return;
    if (now === leaf) setMark(chat);
    else if (!drafts[chat]?.trim()) write(chat, asked);
  }

  /** A chat that is being rewritten is so in all windows, for they share its draft. */
  function adopt(chat: string, { leaf, aside: written }: Rewrite): void {
    if (!written) aside.delete(chat);
    else if (written.text !== aside.get(chat)?.text) aside.set(chat, { ...written, files: [] });
    if (leaf !== store.snapshot().rewriting[chat]?.leaf)
      setMark(chat, leaf === undefined ? undefined : { leaf });
  }
  store.view.onStored((key) => {
    const chat = rewriteChat(key);
    if (chat === undefined) return;
    const rewrite = loadRewrite(store.storage, chat);
    // It would be cut off with the rest.
    if (rewrite.uncut !== undefined && !uncut.has(chat)) silent(chat, () => onceCut(chat));
    adopt(chat, rewrite);
  });

  store.subscribe(() => {
    const { drafts, rewriting, attached } = store.snapshot();
    const before = marked;
    marked = rewriting;
    if (before !== rewriting)
      for (const chat of Object.keys({ ...before, ...rewriting }))
        if (before[chat] !== rewriting[chat]) keep(chat);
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

  function write(chat: string, text: string, quote?: Quote): void {
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: text },
      replying: { ...replying, [chat]: quote },
    }));
    store.queueDraft(chat);
    store.keepDraft(chat);
  }

  /** While a chat changes to another version, whatever was said there would stay behind in this one. */
  async function silent<T>(chat: string, change: () => Promise<T>): Promise<T> {
    const set = (on?: true) => store.patch(({ cutting }) => ({ cutting: { ...cutting, [chat]: on } }));
    set(true);
    try {
      return await change();
    } finally {
      set();
    }
  }

  function setMark(chat: string, mark?: { leaf: string }): void {
    store.patch(({ rewriting }) => ({ rewriting: { ...rewriting, [chat]: mark } }));
  }

  /** A message that was cut off, as the composer takes it: with its files, those too that the gateway keeps. */
  function draftFrom({ editorText, editorAttachments }: Rewound, asked?: UserLine): Draft {
    const { text, quote, files, mentions } = cleanUser(editorText);
    const uploaded = uploadsIn(editorText).map(
      ({ ref, name, mimeType }): Attachment => ({
        id: store.uuid(),
        name,
        type: "file",
        mimeType,
        content: "",
        size: 0,
        origin: "file",
        ref,
      }),
    );
    // What travelled in the message came without its name.
    const names = asked?.files.filter((name) => name !== anyPicture && !files.includes(name)) ?? [];
    const inline = editorAttachments.map(
      ({ mimeType, data }, index): Attachment => ({
        id: store.uuid(),
        name: names[index] ?? `附件 ${index + 1}.${endingOf(mimeType)}`,
        type: mimeType.startsWith("image/") ? "image" : "file",
        mimeType,
        content: data,
        size: Math.floor((data.replace(/=+$/, "").length * 3) / 4),
        origin: "file",
      }),
    );
    return {
      text,
      attachments: [...uploaded, ...inline],
      ...(quote !== undefined && { quote: { id: "", text: quote } }),
      ...(mentions && { mentions }),
    };
  }

  const askedIn = (chat: string, entry: string): UserLine | undefined =>
    store.snapshot().lines[chat]?.find((line): line is UserLine => line.id === entry && line.role === "user");

  /** Puts a message that was cut off back into the composer. */
  function compose(chat: string, leaf: string, { text, quote, attachments }: Draft): void {
    const { drafts, replying, rewriting, attached } = store.snapshot();
    const written = drafts[chat] ?? "";
    const files = [...(attached[chat]?.files ?? []), ...store.takeSeeds(chat)];
    if ((written.trim() || files.length > 0) && !aside.has(chat))
      aside.set(chat, { text: written, reply: replying[chat], files });
    store.attach(chat, () => ({ files: [] }));
    // From one rewritten message to the next, the way back still leads to where the person began.
    setMark(chat, { leaf: rewriting[chat]?.leaf || leaf });
    write(chat, text, quote);
    store.setSeeds(chat, attachments);
  }

  /** What the person said last, wherever that was written. */
  function lastAsked(chat: string): string | undefined {
    const line = store.snapshot().lines[chat]?.findLast(({ role }) => role === "user");
    return line?.role === "user" ? (line.nonce ?? line.id) : undefined;
  }

  /** Takes a line and all that follow it off the screen. */
  function dropFrom(chat: string, line: string): void {
    const before = store.snapshot().lines[chat] ?? [];
    const place = before.findIndex(({ id }) => id === line);
    if (place < 0) return;
    const left = withOutbox(before.slice(0, place), store.work.outbox.of(chat)).lines;
    store.patch(({ lines }) => ({ lines: { ...lines, [chat]: left } }));
  }

  const activeLeaf = async (bot: string): Promise<string> =>
    (await store.branches(bot)).find(({ active }) => active)?.leafEntryId ?? "";

  async function turnTo(bot: string, leaf: string): Promise<void> {
    const session = { sessionKey: keyOf(bot), agentId: bot };
    try {
      await host.call("sessions.branches.switch", { ...session, leafEntryId: leaf });
    } catch (error) {
      // An earlier attempt may have got there unheard.
      if ((await activeLeaf(bot).catch(() => "")) !== leaf) throw error;
    }
    store.forget(bot);
    // What the person goes back to is not news.
    if (store.snapshot().entry?.id === bot) store.patch({ entry: undefined });
  }

  /** A cut whose answer was lost may have been made: the chat goes back to the version that it had. */
  async function restore(bot: string, leaf: string): Promise<void> {
    const check = staying(store);
    const look = async () => {
      await linkReady(store);
      check();
      return activeLeaf(bot);
    };
    // That the link has gone may be heard a moment later.
    const now = await look().catch(look);
    if (!leaf || now === leaf || isBusy(store, bot) || store.work.outbox.of(bot).some(isOpen)) return;
    await turnTo(bot, leaf);
    await store.load(bot);
  }

  return {
    async cut(bot, entry) {
      if (isRoom(bot)) throw new Error("群聊还不能改写");
      if (isBusy(store, bot)) throw new Error("它还在回，先停下来再改");
      if (store.snapshot().cutting[bot]) throw new Error("上一次还没改好，等一下再改");
      if (store.work.outbox.of(bot).some(isOpen)) throw new Error("还有消息没发出去，等发出去了再改");
      let leaf = "";
      const cutOff = async () => {
        leaf = await activeLeaf(bot).catch(() => "");
        if (leaf) uncut.set(bot, { uncut: leaf, asked: askedIn(bot, entry)?.text });
        keep(bot);
        // Whatever ends the window now, the next one has to know what was cut off.
        if (!(await store.work.outbox.lasts())) throw new Error("磁盘满了，先腾出一些空间再改");
        const params = { sessionKey: keyOf(bot), agentId: bot, entryId: entry };
        try {
          return await host.call("sessions.rewind", params);
        } catch (error) {
          await restore(bot, leaf).catch(() => {});
          throw error;
        }
      };
      const answer = await silent(bot, () => onceCut(bot, cutOff)).finally(() => {
        uncut.delete(bot);
        keep(bot);
      });
      const { editorText, editorAttachments } = record(answer);
      store.forget(bot);
      dropFrom(bot, entry);
      const attachments = records(editorAttachments).map(({ mimeType, data }) => ({
        mimeType: worded(mimeType),
        data: worded(data),
      }));
      return { leaf, got: { editorText: worded(editorText), editorAttachments: attachments } };
    },

    async rewrite(bot, entry) {
      const asked = askedIn(bot, entry);
      const { leaf, got } = await store.cut(bot, entry);
      const draft = draftFrom(got, asked);
      compose(bot, leaf, draft);
      await store.load(bot);
      if ((asked?.files.length ?? 0) > draft.attachments.length)
        store.fault(bot, "有附件取不回来，请重新添加后再发");
    },

    async cancelRewrite(bot) {
      const leaf = store.snapshot().rewriting[bot]?.leaf;
      // What was written stays until the former version is back.
      const given = store.snapshot().drafts[bot] ?? "";
      if (leaf) await silent(bot, () => turnTo(bot, leaf));
      const now = store.snapshot().drafts[bot] ?? "";
      store.setSeeds(bot, []);
      store.attach(bot, () => ({ files: [] }));
      // What the person has typed since is no part of what is given up.
      write(bot, now.startsWith(given) ? now.slice(given.length).trimStart() : now);
      setMark(bot);
      if (leaf) await store.load(bot);
    },

    async regenerate(bot, entry) {
      const asked = askedIn(bot, entry);
      const check = staying(store);
      const { leaf, got } = await store.cut(bot, entry);
      const { text, quote, attachments, mentions } = draftFrom(got, asked);
      const lost = (asked?.files.length ?? cleanUser(got.editorText).files.length) > attachments.length;
      if (!lost && (text || attachments.length > 0)) {
        check();
        const own = store.snapshot().replying[bot];
        // It stands nowhere else by now.
        const sent = store.send(bot, text, { attachments, quote, mentions, after: store.load(bot) });
        // The new draft goes on answering what it answered.
        store.reply(bot, own);
        return sent;
      }
      const back =
        leaf !== "" &&
        (await turnTo(bot, leaf).then(
          () => true,
          () => false,
        ));
      if (!back) compose(bot, leaf, { text, quote, attachments });
      await store.load(bot);
      throw new Error(text ? "那句话带的附件取不回来，改写一下再发吧" : "那句话里只有附件，改写一下再发吧");
    },

    async branches(bot) {
      const answer = await host.call("sessions.branches.list", { sessionKey: keyOf(bot), agentId: bot });
      return many(readBranch)(record(answer).branches);
    },

    async switchBranch(bot, leaf) {
      if (isBusy(store, bot)) throw new Error("它还在回，先停下来再切");
      await silent(bot, () => turnTo(bot, leaf));
      setMark(bot);
      await store.load(bot);
    },

    async fresh(bot, carry = true) {
      const key = keyOf(bot);
      const session = { sessionKey: key, agentId: bot };
      const check = staying(store);
      const asked = lastAsked(bot);
      const newest = async () => {
        const { messages = [] } = await askHistory(store, key, { limit: 4, toolResultMaxChars: 200 });
        return record(messages.at(-1));
      };
      const before = carry && messageKey(await newest());
      if (carry) {
        const idempotencyKey = `carry-${store.uuid()}`;
        await post(store, { ...session, message: handoverMessage, idempotencyKey });
      }
      for (let left = carry ? handover.longest : 0; left > 0; left -= handover.every) {
        await wait(clock, handover.every);
        const last = await newest();
        if (isLastWord(last) && messageKey(last) !== before) break;
      }
      check();
      if (lastAsked(bot) !== asked) throw new Error("刚才又说了新的话，对话没有清空");
      await silent(bot, () => host.call("sessions.reset", { key, agentId: bot, reason: "new" }));
      store.dropAccepted(bot, clock.now());
      store.forget(bot);
      setMark(bot);
      store.patch(({ lines, live, faults, failures }) => {
        const { [key]: _, ...others } = live;
        return {
          lines: { ...lines, [bot]: [] },
          live: others,
          faults: { ...faults, [bot]: "" },
          failures: { ...failures, [bot]: undefined },
        };
      });
      await store.load(bot);
    },

    async stop(id) {
      if (isRoom(id)) return store.stopRoom(id);
      const busy = isBusy(store, id);
      store.callOff(id);
      // It was only about to be asked.
      if (busy && !isBusy(store, id)) return;
      try {
        await host.call("chat.abort", { sessionKey: keyOf(id), agentId: id, userInitiated: true });
      } catch (error) {
        store.fault(id, `没能停下来：${messageOf(error)}`);
      }
    },

    async talkDays(bot) {
      const found = new Set<string>();
      const add = (lines: readonly ChatLine[] = []) => {
        for (const { role, at } of lines) {
          if ((role === "user" || role === "bot") && at !== undefined) found.add(dayKey(at));
        }
      };
      let problem: unknown;
      try {
        let pages = 0;
        for await (const { messages } of isRoom(bot) ? [] : pagesOf(store, keyOf(bot), dayPages.limits)) {
          add(parseHistory(bot, messages, false, clock.now()));
          if (++pages === dayPages.most) break;
        }
      } catch (error) {
        problem = error;
      }
      add(store.snapshot().lines[bot]);
      if (problem && found.size === 0) throw problem;
      return found;
    },

    async transcript(bot) {
      if (isRoom(bot)) throw new Error("群聊还不能导出");
      const pages: (readonly unknown[])[] = [];
      let partial = false;
      for await (const { messages, more } of pagesOf(store, keyOf(bot), exportPages.limits)) {
        pages.unshift(messages);
        partial = more;
        if (pages.length === exportPages.most) break;
      }
      const { bots, threads, hiddenLines } = store.snapshot();
      const now = clock.now();
      return transcriptText({
        bot,
        name: bots.find(({ id }) => id === bot)?.name,
        lines: undeleted(parseHistory(bot, pages.flat(), false, now), hiddenLines[bot]),
        threads: Object.values(threads).filter((thread) => thread.bot === bot),
        partial,
        now,
      });
    },
  };
}
