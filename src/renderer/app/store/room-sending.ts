import { messageOf } from "../../../shared/scrub.ts";
import { linkBack } from "../chats/link-back.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine } from "../model/lines.ts";
import { newTurn } from "../model/live.ts";
import { filesAlone, gidOf, type Room, roomKey } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { sendable } from "../model/text.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { inlineFiles, uploadOnce } from "./message-files.ts";
import type { OutboxItem, SendExtra } from "./ops.ts";
import { change, complete, endWarning, extraOf, fail, mark, redraw, rest, take } from "./post.ts";
import { followReply } from "./replies.ts";
import { type Address, createRounds } from "./rounds.ts";

const everyone = "@所有人";

/** How a room's members are asked, and hand on what they are asked. */
export function createRoomSending(
  store: Core & Typing & Sync & History & Rooms,
): Pick<Rooms, "crew" | "follow" | "sendRoom" | "resendInRoom" | "stopRoom" | "settleRoom" | "takeOver"> {
  const { clock, work } = store;
  const { outbox } = work;
  /** Chat id to the members at work there, in the order in which they began. */
  const crews = new Map<string, ReadonlySet<string>>();

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];
  const rounds = createRounds(store);

  /** Whom a message is for. */
  function addressees(
    chat: string,
    { members }: Room,
    text: string,
    { to, quote }: SendExtra,
  ): { address: Address; members: string[] } {
    if (text.includes(everyone)) return { address: "open", members };
    if (to && members.includes(to)) return { address: "named", members: [to] };
    const named = members.filter(rounds.namedIn(text));
    if (named.length > 0) return { address: "named", members: named };
    const quoted = quote && linesOf(chat).find(({ id }) => id === quote.id);
    const speaker = quoted && "speaker" in quoted ? quoted.speaker : undefined;
    if (speaker && members.includes(speaker)) return { address: "reply", members: [speaker] };
    return { address: "open", members };
  }

  /** The lines that name the uploaded files, and the files that did not get there. */
  async function uploads(chat: string, { nonce, attachments }: OutboxItem, goesOn: () => boolean) {
    const references: string[] = [];
    const lost: Attachment[] = [];
    for (const file of attachments) {
      try {
        const line = await rounds.throughBreaks(goesOn, () => uploadOnce(store, chat, nonce, file));
        if (line) references.push(line);
      } catch {
        lost.push(file);
      }
    }
    return { references, lost };
  }

  /** The member's question has an answer, which is not on its way from here. */
  const isAnswered = (chat: string, question: string): boolean =>
    linesOf(chat).some(
      (line) =>
        line.id === question &&
        ((line.role === "ask" && line.answer !== undefined) || (line.role === "form" && line.answered)),
    );

  /** Waits for the link as long as it takes; an answer is then held back where another one came first. */
  async function linkFor(chat: string, { nonce }: OutboxItem, question?: string): Promise<void> {
    if (store.snapshot().link.phase === "ready") return;
    const offlineAt = clock.now();
    void rest(store, chat, nonce, { state: "queued", since: offlineAt, offlineAt });
    await linkBack(store);
    mark(store, chat, nonce, { state: "sending", since: clock.now(), offlineAt });
    endWarning(store, chat);
    if (question === undefined) return;
    await store.loadRoom(chat);
    if (isAnswered(chat, question)) throw new Error("这个问题已经在别处答过了");
  }

  /** Asks whom the message is for; fails, in words for the person, where none of them has taken it. */
  async function carry(chat: string, item: OutboxItem, extra: SendExtra): Promise<void> {
    const { nonce, line, attachments } = item;
    const room = store.room(chat);
    if (!room) throw new Error("这个群已经不在了");
    const goesOn = rounds.untilStopped(chat);
    const { address, members } = addressees(chat, room, line.text, extra);
    await linkFor(chat, item, extra.answers);
    const { references, lost } = await uploads(chat, item, goesOn);
    const files = attachments.filter((file) => !lost.includes(file));
    if (!line.text && files.length === 0) throw new Error("文件没传上去");
    const { uploaded } = outbox.find(chat, nonce) ?? item;
    const inline = await inlineFiles(store, { attachments: files, uploaded });
    // It may have been taken back meanwhile.
    if (!outbox.find(chat, nonce)) return;
    change(store, chat, nonce, { posted: true });
    const text = line.text || filesAlone(files.map(({ name }) => name));
    const about = { chat, room, item: { nonce, line }, inline, goesOn, text, references };
    await rounds.begin(about, members, address);
    if (lost.length === 0) return;
    const names = lost.map(({ name }) => `「${name}」`).join("");
    store.fault(chat, `${names}没传上去，放回输入框了`);
    store.seed(chat, lost);
  }

  /** Each member's copy of a message bears the message's own id in its key. */
  const hasArrived = (chat: string, { nonce }: OutboxItem): boolean =>
    linesOf(chat).some((line) => line.role === "user" && line.nonce?.startsWith(nonce));

  /** What nobody takes stays where it stands. */
  async function sendOff(id: string, item: OutboxItem, extra: SendExtra): Promise<void> {
    const { nonce } = item;
    const why = await carry(id, item, extra).then(() => undefined, messageOf);
    const read = await store.loadRoom(id);
    if (!read) store.nudge(id);
    const kept = outbox.find(id, nonce);
    if (kept && why !== undefined) {
      // An answer may have been lost.
      if (!hasArrived(id, kept)) return fail(store, id, nonce, why);
      rounds.forget(id, nonce);
    }
    rounds.settle(id, nonce);
    // By clocks that differ the transcript's copy is not known again.
    if (read) redraw(store, id, nonce);
  }

  return {
    crew(id, member, on) {
      const crew = new Set(crews.get(id));
      if (on) crew.add(member);
      else crew.delete(member);
      crews.set(id, crew);
      const key = keyOf(id);
      store.patch(({ live: { [key]: turn = newTurn(key, clock.now()), ...others } }) => ({
        live:
          crew.size > 0 && store.room(id)
            ? { ...others, [key]: { ...turn, text: "", workers: [...crew] } }
            : others,
      }));
    },

    async follow(id, member) {
      if (crews.get(id)?.has(member)) return;
      const reply = followReply(store, id, member);
      await reply.comes();
      reply.leave();
      store.nudge(id);
    },

    async sendRoom(id, text, extra = {}) {
      const words = sendable(text);
      if (!words && !extra.attachments?.length && !extra.coming) return;
      const { nonce } = take(store, id, words, extra);
      if (extra.quote) store.reply(id);
      try {
        if (extra.coming) await complete(store, id, nonce, extra);
      } catch (error) {
        return fail(store, id, nonce, messageOf(error));
      }
      const item = outbox.find(id, nonce);
      if (item) await sendOff(id, item, extra);
    },

    async resendInRoom(id, nonce) {
      const item = outbox.find(id, nonce);
      if (item?.line.send?.state !== "failed") return;
      mark(store, id, nonce, { state: "sending", since: clock.now() }, { round: undefined });
      endWarning(store, id);
      await sendOff(id, item, extraOf(item));
    },

    async stopRoom(id) {
      rounds.stop(id);
      const abort = (member: string) =>
        store.host.call("chat.abort", {
          sessionKey: roomKey(member, gidOf(id)),
          agentId: member,
          userInitiated: true,
        });
      await Promise.all([...(crews.get(id) ?? [])].map(abort));
    },

    settleRoom(id) {
      const room = store.room(id);
      for (const item of outbox.of(id)) {
        const { nonce, line, accepted, round } = item;
        if (accepted === undefined && !hasArrived(id, item)) continue;
        const failed = line.send?.state === "failed";
        if (round && room) {
          if (failed) mark(store, id, nonce, undefined, { accepted: clock.now() });
          void rounds.goOn(id, room, item);
        } else if (failed) rounds.forget(id, nonce);
      }
    },

    takeOver(id, items) {
      const own = items
        .filter((item) => item.round || !hasArrived(id, item))
        .map((item) => (item.accepted ? { ...item, line: { ...item.line, send: undefined } } : item));
      outbox.set(id, [...own, ...outbox.of(id)]);
      store.roomPast.show(id);
      for (const item of own) if (item.line.send?.state === "queued") void sendOff(id, item, extraOf(item));
      store.nudge(id);
    },
  };
}
