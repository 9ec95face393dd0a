import { wait } from "../../../shared/clock.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { ask } from "../chats/ask.ts";
import { loadDraft } from "../chats/drafts.ts";
import type { Attachment } from "../model/attachments.ts";
import { mentionFinder } from "../model/draft.ts";
import type { BotLine, ChatLine, Mention, UserLine } from "../model/lines.ts";
import { newTurn } from "../model/live.ts";
import { type EnvelopeInput, envelope, filesAlone, gidOf, type Room, roomKey } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { mentionsNote, sendable } from "../model/text.ts";
import { withLines } from "./arrivals.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { wakeLink } from "./link-ready.ts";
import type { OutboxItem, SendExtra } from "./ops.ts";
import {
  change,
  endWarning,
  hopeless,
  mediaLine,
  paragraphs,
  post,
  redraw,
  take,
  upload,
  warnIfFleeting,
} from "./post.ts";
import { followReply } from "./replies.ts";

const everyone = "@所有人";
const mostHandOvers = 3;
const mostAttempts = 3;
const retryAfter = 1000;
const longestReply = 300_000;
/** So long a message waits for a member that can't be read. */
const longestDoubt = 15_000;
/** By then the other windows know what this one has kept. */
const heardAfter = 300;
/** An answer is not older than its message by more than the clocks may differ. */
const clocksDiffer = 60_000;

const joined = (lines: readonly UserLine[]): string =>
  lines
    .map(({ text }) => text)
    .filter(Boolean)
    .join("\n\n");

type Address = EnvelopeInput["address"];

/** A message of the person on its way through the members of a room. */
interface RoomMessage {
  chat: string;
  room: Room;
  line: UserLine;
  /** What the members read. */
  text: string;
  references: readonly string[];
  /** Files that travel in the message. */
  inline: readonly Attachment[];
  asked: Set<string>;
  handOvers: number;
  /** False once the person has stopped the room or left its gateway. */
  goesOn(): boolean;
}

/** A member has taken the message, none has, or one may have. */
type Fate = "taken" | "left" | "unsure";

/** How a room's members are asked, and hand on what they are asked. */
export function createRoomSending(
  store: Core & Typing & Sync & History & Rooms,
): Pick<Rooms, "crew" | "follow" | "sendRoom" | "stopRoom" | "settleRoom" | "takeOver"> {
  const { clock, work } = store;
  const { outbox } = work;
  /** Chat id to the members at work there, in the order in which they began. */
  const crews = new Map<string, ReadonlySet<string>>();
  /** Sessions of members that were asked and have not answered yet. */
  const answering = new Set<string>();
  /** Chat id to the person's last stop. */
  const stops = new Map<string, symbol>();
  /** Messages that a member may have although no answer said so: the transcripts will tell. */
  const unsure = new Set<string>();

  /** Chat id to the messages that came back into its draft. */
  const returned = new Map<string, readonly UserLine[]>();

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];
  const atWork = (chat: string, member: string): boolean => answering.has(roomKey(member, gidOf(chat)));

  /** Whom a message is for. */
  function addressees(
    chat: string,
    { members }: Room,
    text: string,
    { to, quote }: SendExtra,
  ): { address: Address; members: string[] } {
    if (text.includes(everyone)) return { address: "open", members };
    if (to && members.includes(to)) return { address: "named", members: [to] };
    const named = members.filter(namedIn(text));
    if (named.length > 0) return { address: "named", members: named };
    const quoted = quote && linesOf(chat).find(({ id }) => id === quote.id);
    const speaker = quoted && "speaker" in quoted ? quoted.speaker : undefined;
    if (speaker && members.includes(speaker)) return { address: "reply", members: [speaker] };
    return { address: "open", members };
  }

  /** The Bots that a text calls: "@阿衡 2" is not 阿衡. */
  function calledIn(text: string): Mention[] {
    const names = Object.entries(store.names()).map(([id, name]) => ({ id, name }));
    const targets = [...names, ...store.formerNames()];
    return mentionFinder(targets)(text).flatMap((piece) => (typeof piece === "string" ? [] : piece));
  }

  function namedIn(text: string): (bot: string) => boolean {
    const names = store.names();
    const called = new Set(calledIn(text).map(({ id }) => names[id]));
    return (bot) => called.has(names[bot] ?? bot);
  }

  const lastAnswer = (chat: string, member: string) =>
    linesOf(chat).findLast((one): one is BotLine => one.role === "bot" && one.speaker === member);

  /** What was said since the member last spoke. */
  function contextFor({ chat, line, text }: RoomMessage, member: string): { who: string; text: string }[] {
    const names = store.names();
    const all = linesOf(chat);
    const own = all.findLastIndex((one) => one.role === "bot" && one.speaker === member);
    return all.slice(own + 1).flatMap((one) => {
      if (one.role === "bot") return { who: names[one.speaker ?? ""] ?? "某个 Bot", text: one.text };
      if (one.role !== "user" || one.id === line.id || one.text === text) return [];
      return { who: "用户", text: one.text };
    });
  }

  function messageFor(message: RoomMessage, member: string, address: Address, from?: string): string {
    const { room, line, text, references } = message;
    const names = store.names();
    const handed = from && `${names[from] ?? from} 在群里把这件事交给了你。用户原话：${text}`;
    const context = contextFor(message, member);
    return paragraphs(
      !handed && line.quote ? `[回复：${line.quote}]` : "",
      envelope({ text: handed || text, room, me: member, names, context, address, from }),
      ...(handed ? [] : [...references, mentionsNote(calledIn(text))]),
    );
  }

  /** When the link breaks during the work or an answer is lost, the work begins anew. */
  async function throughBreaks<T>(goesOn: RoomMessage["goesOn"], run: () => Promise<T>): Promise<T> {
    for (let attempt = 1; ; attempt++) {
      try {
        return await run();
      } catch (error) {
        if (store.snapshot().link.phase !== "ready") await wakeLink(store);
        else if (attempt >= mostAttempts || hopeless.test(messageOf(error))) throw error;
        else await wait(clock, retryAfter * attempt);
        if (!goesOn()) throw error;
      }
    }
  }

  /** True once the gateway has the message for this member, whose reply is followed from then on. */
  async function tell(
    message: RoomMessage,
    member: string,
    address: Address,
    from?: string,
  ): Promise<boolean> {
    const { chat, room, inline } = message;
    if (!message.goesOn() || atWork(chat, member)) return false;
    message.asked.add(member);
    const sessionKey = roomKey(member, room.gid);
    answering.add(sessionKey);
    const letter = {
      sessionKey,
      agentId: member,
      message: messageFor(message, member, address, from),
      idempotencyKey: from ? store.uuid() : `${message.line.id}-${member}`,
      attachments: from ? [] : inline,
    };
    store.crew(chat, member, true);
    const before = lastAnswer(chat, member)?.id;
    const reply = followReply(store, sessionKey);
    const leave = () => {
      answering.delete(sessionKey);
      if (reply.leave()) store.crew(chat, member, false);
    };
    try {
      await throughBreaks(message.goesOn, () => post(store, letter));
    } catch (error) {
      leave();
      store.fault(chat, messageOf(error));
      return false;
    }
    if (!from) accepted(message);
    reply.comes(longestReply).then(() => {
      leave();
      handOver(message, member, from !== undefined, before);
    });
    return true;
  }

  /** From now on the message is no longer lost with this window. */
  const accepted = ({ chat, line, text }: RoomMessage): void =>
    change(store, chat, line.id, {
      line: { ...line, send: undefined },
      message: text,
      accepted: clock.now(),
    });

  /** Asks the members whom the answer calls. */
  async function handOver(
    message: RoomMessage,
    member: string,
    handed: boolean,
    before?: string,
  ): Promise<void> {
    const { chat, room, line } = message;
    await store.pull(chat);
    const answer = lastAnswer(chat, member);
    // It may have had nothing to say.
    if (!answer || answer.id === before || (answer.at ?? 0) < (line.at ?? 0) - clocksDiffer) return;
    const isCalled = namedIn(answer.text);
    for (const other of room.members) {
      const called = other !== member && isCalled(other);
      if (!called || atWork(chat, other) || (handed && message.asked.has(other))) continue;
      if (message.handOvers >= mostHandOvers) return;
      message.handOvers++;
      tell(message, other, "handoff", member);
    }
  }

  /** The lines that name the uploaded files, and the files that did not get there. */
  async function uploads(chat: string, { nonce, attachments }: OutboxItem, goesOn: RoomMessage["goesOn"]) {
    const references: string[] = [];
    const lost: Attachment[] = [];
    for (const file of attachments) {
      if (file.ref) references.push(mediaLine(file.ref, file));
      if (!file.blob) continue;
      try {
        references.push(mediaLine(await throughBreaks(goesOn, () => upload(store, chat, nonce, file)), file));
      } catch {
        lost.push(file);
      }
    }
    return { references, lost };
  }

  /** Waits for the link, and says so where the message would not outlive its window. */
  async function linkFor(chat: string, { nonce }: OutboxItem): Promise<void> {
    let waits = store.snapshot().link.phase !== "ready";
    const waiting = () => waits && outbox.of(chat).some((item) => item.nonce === nonce);
    if (waits) warnIfFleeting(store, chat, waiting);
    await wakeLink(store);
    waits = false;
    endWarning(store, chat);
  }

  async function carry(chat: string, room: Room, item: OutboxItem, extra: SendExtra): Promise<Fate> {
    const { line, attachments } = item;
    const { gateway } = work;
    const stop = stops.get(chat);
    const goesOn = () => stops.get(chat) === stop && work.gateway === gateway;
    const { address, members } = addressees(chat, room, line.text, extra);
    await linkFor(chat, item);
    const { references, lost } = await uploads(chat, item, goesOn);
    const files = attachments.filter((file) => !lost.includes(file));
    if (lost.length > 0) {
      const names = lost.map(({ name }) => `「${name}」`).join("");
      store.fault(chat, `${names}没传上去，放回输入框了`);
    }
    const withdrawn = !outbox.of(chat).some(({ nonce }) => nonce === item.nonce);
    if (withdrawn || (!line.text && files.length === 0)) return "left";
    change(store, chat, item.nonce, { posted: true });

    const text = line.text || filesAlone(files.map(({ name }) => name));
    const inline = files.filter(({ blob, ref }) => !blob && !ref);
    const message: RoomMessage = {
      chat,
      room,
      line,
      text,
      references,
      inline,
      asked: new Set(),
      handOvers: 0,
      goesOn,
    };
    const told = await Promise.all(members.map((member) => tell(message, member, address)));
    if (told.includes(true)) {
      if (lost.length > 0) store.seed(chat, lost);
      return "taken";
    }
    if (message.asked.size > 0) return "unsure";
    if (goesOn()) store.fault(chat, "大家都还在忙，这句放回输入框了");
    return "left";
  }

  const forget = (chat: string, nonce: string): void =>
    outbox.set(
      chat,
      outbox.of(chat).filter((item) => item.nonce !== nonce),
    );

  /** Each member's copy of a message bears the message's own id in its key. */
  const hasArrived = (chat: string, { nonce }: OutboxItem): boolean =>
    linesOf(chat).some((line) => line.role === "user" && line.nonce?.startsWith(nonce));

  /** One window after another, for each adds to what the others got back into the same draft. */
  const returnToDraft = (chat: string, item: OutboxItem): Promise<void> =>
    new Promise((done) => {
      store.locks.request("halvex.returning", async () => {
        if (outbox.of(chat).some(({ nonce }) => nonce === item.nonce)) putBack(chat, item);
        done();
        await wait(clock, heardAfter);
      });
    });

  function putBack(chat: string, { nonce, line, attachments }: OutboxItem): void {
    const { drafts, replying } = store.snapshot();
    const draft = drafts[chat]?.trim() ?? "";
    const other = loadDraft(store.storage, chat)?.text.trim() ?? "";
    // Those that came back before stand at its beginning, unless the person has changed them.
    const before = returned.get(chat) ?? [];
    const earlier = draft.startsWith(joined(before)) ? before : [];
    const own = draft.slice(joined(earlier).length).trim();
    const all = [...earlier, line].sort((one, next) => (one.at ?? 0) - (next.at ?? 0));
    returned.set(chat, all);
    store.draft(chat, [joined(all), own, draft.includes(other) ? "" : other].filter(Boolean).join("\n\n"));
    if (line.quote && !replying[chat]) store.reply(chat, { id: "", text: line.quote });
    store.keepDraft(chat);
    forget(chat, nonce);
    redraw(store, chat, nonce);
    if (attachments.length > 0) store.seed(chat, attachments);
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
      store.crew(id, member, true);
      const reply = followReply(store, roomKey(member, gidOf(id)));
      await reply.comes(longestReply);
      if (reply.leave()) store.crew(id, member, false);
      store.nudge(id);
    },

    async sendRoom(id, text, extra = {}) {
      const words = sendable(text);
      if (!words && !extra.attachments?.length) return;
      const item = take(store, id, words, extra);
      if (extra.quote) store.reply(id);
      const room = store.room(id);
      const failed = (error: unknown): Fate => {
        store.fault(id, messageOf(error));
        return "left";
      };
      const fate = room ? await carry(id, room, item, extra).catch(failed) : "left";
      if (fate === "left") await returnToDraft(id, item);
      if (fate === "unsure") unsure.add(item.nonce);
      const read = await store.loadRoom(id);
      if (fate === "taken") forget(id, item.nonce);
      // By clocks that differ the transcript's copy is not known again.
      if (read) redraw(store, id, item.nonce);
      else store.nudge(id);
    },

    async stopRoom(id) {
      stops.set(id, Symbol());
      const abort = (member: string) =>
        ask(store, "chat.abort", {
          sessionKey: roomKey(member, gidOf(id)),
          agentId: member,
          userInitiated: true,
        });
      await Promise.all([...(crews.get(id) ?? [])].map(abort));
    },

    settleRoom(id, whole) {
      for (const item of outbox.of(id).filter(({ nonce }) => unsure.has(nonce))) {
        const arrived = hasArrived(id, item);
        if (!arrived && !whole && clock.now() - (item.line.at ?? 0) < longestDoubt) continue;
        unsure.delete(item.nonce);
        if (arrived) {
          forget(id, item.nonce);
          redraw(store, id, item.nonce);
          store.fault(id, "");
        } else returnToDraft(id, item);
      }
    },

    takeOver(id, items) {
      const send = { state: "sending" as const, since: clock.now() };
      const own = items
        .filter((item) => !hasArrived(id, item))
        .map((item) => ({ ...item, line: { ...item.line, send } }));
      for (const { nonce } of own) unsure.add(nonce);
      outbox.set(id, [...own, ...outbox.of(id)]);
      const chat = withLines(linesOf(id), own);
      store.patch(({ lines }) => ({ lines: { ...lines, [id]: chat } }));
      store.nudge(id);
    },
  };
}
