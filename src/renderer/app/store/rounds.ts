import { wait } from "../../../shared/clock.ts";
import { number, type Raw, records, shape, texts, worded, written } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { askHistory, isIdle } from "../chats/transcript-pages.ts";
import type { Attachment } from "../model/attachments.ts";
import { mentionFinder } from "../model/draft.ts";
import { failureOf } from "../model/history.ts";
import type { BotLine, ChatLine, Mention } from "../model/lines.ts";
import { type EnvelopeInput, envelope, gidOf, type Room, roomKey, speakerIn } from "../model/rooms.ts";
import { mentionsNote, outOfBrackets } from "../model/text.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { wakeLink } from "./link-ready.ts";
import { inlineFiles, lostFiles } from "./message-files.ts";
import type { OutboxItem } from "./ops.ts";
import { calledOff, change, hopeless, paragraphs, post } from "./post.ts";
import { followReply } from "./replies.ts";
import { tellAway } from "./told.ts";

const mostHandOvers = 3;
const mostAttempts = 3;
const retryAfter = 1000;
/** What was broken off goes on within this time; later nobody expects it any more. */
const freshFor = 300_000;
/** An answer is not older than its message by more than the clocks may differ. */
const clocksDiffer = 60_000;

export type Address = EnvelopeInput["address"];

/** A member who gets the message, or did. */
interface Ask {
  member: string;
  address: Address;
  /** Who handed it over. */
  from?: string;
  /** The same for every attempt. */
  key: string;
  /** The member's last answer before. */
  before?: string;
}

/** The way of a message through the members of a room, which outlives its window. */
export interface Round {
  /** What the members read. */
  text: string;
  /** The lines that name its uploaded files. */
  references: readonly string[];
  /** Who is still to be asked. */
  left: readonly Ask[];
  /** Who has it, and may hand it on. */
  working: readonly Ask[];
  asked: readonly string[];
  handOvers: number;
  /** When something happened last. */
  at: number;
}

const readAsk = shape({
  member: worded,
  address: (raw: unknown): Address =>
    raw === "named" || raw === "reply" || raw === "handoff" ? raw : "open",
  from: written,
  key: worded,
  before: written,
});

export const roundFrom = (raw: Raw): Round => ({
  text: worded(raw.text),
  references: texts(raw.references),
  left: records(raw.left).map(readAsk),
  working: records(raw.working).map(readAsk),
  asked: texts(raw.asked),
  handOvers: number(raw.handOvers) ?? 0,
  at: number(raw.at) ?? 0,
});

/** Whether a member got a message; where the gateway didn't take it, why. */
type Told = boolean | { why: string };

/** A message of the person that the members are asked in this window. */
interface Going {
  chat: string;
  room: Room;
  item: Pick<OutboxItem, "nonce" | "line">;
  round: Round;
  /** Files that travel in the message. */
  inline: readonly Attachment[];
  /** False once the person has stopped the room or left its gateway. */
  goesOn(): boolean;
}

export function createRounds(store: Core & Typing & Sync & History & Rooms) {
  const { clock, work } = store;
  const { outbox } = work;
  /** Session of a member that was asked and has not answered yet, to those who wait for that. */
  const answering = new Map<string, (() => void)[]>();
  /** Those of them whose reply was stopped, maybe in another window. */
  const stopped = new Set<string>();
  store.on("stopped", ({ key }) => answering.has(key) && stopped.add(key));
  /** Chat id to the person's last stop. */
  const stops = new Map<string, symbol>();
  /** By nonce: the messages whose members are asked in this window. */
  const going = new Map<string, Going>();

  const linesOf = (chat: string): ChatLine[] => store.snapshot().lines[chat] ?? [];

  /** The Bots that a text calls: "@阿衡 2" is not 阿衡. */
  function calledIn(text: string): Mention[] {
    // The members read each other's names without square brackets.
    const names = Object.entries(store.names()).flatMap(([id, name]) =>
      [...new Set([name, outOfBrackets(name)])].map((name) => ({ id, name })),
    );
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

  /** True until the person has stopped the room or left its gateway. */
  function untilStopped(chat: string): () => boolean {
    const { gateway } = work;
    const stop = stops.get(chat);
    return () => stops.get(chat) === stop && work.gateway === gateway;
  }

  /** What was said since the member last spoke. */
  function contextFor({ chat, item, round }: Going, member: string): { who: string; text: string }[] {
    const names = store.names();
    const all = linesOf(chat);
    const own = all.findLastIndex((one) => one.role === "bot" && one.speaker === member);
    return all.slice(own + 1).flatMap((one) => {
      if (one.role === "bot")
        return { who: speakerIn(names[one.speaker ?? ""]), text: outOfBrackets(one.text) };
      if (one.role !== "user" || one.send?.state === "failed") return [];
      if (one.id === item.line.id || one.text === round.text) return [];
      return { who: "用户", text: one.text };
    });
  }

  function messageFor(message: Going, { member, address, from }: Ask): string {
    const { room, item, round } = message;
    const { text, references } = round;
    const names = store.names();
    const handed = from && `${speakerIn(names[from] ?? from)} 在群里把这件事交给了你。用户原话：${text}`;
    const context = contextFor(message, member);
    return paragraphs(
      !handed && item.line.quote ? `[回复：${item.line.quote}]` : "",
      envelope({ text: handed || text, room, me: member, names, context, address, from }),
      ...(handed ? [] : [...references, mentionsNote(calledIn(text))]),
    );
  }

  /** When the link breaks during the work or an answer is lost, the work begins anew. */
  async function throughBreaks<T>(goesOn: () => boolean, run: () => Promise<T>): Promise<T> {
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

  const forget = (chat: string, nonce: string): void =>
    outbox.set(
      chat,
      outbox.of(chat).filter((item) => item.nonce !== nonce),
    );

  // How long ago the window was closed is known by that.
  store.view.onVisibility(() => {
    for (const message of [...going.values()]) note(message, {});
  });

  /** Keeps how far the message has come; once nobody is left, nothing of it. */
  function note(message: Going, news: Partial<Round>): void {
    const { chat, item, goesOn } = message;
    message.round = { ...message.round, ...news, at: clock.now() };
    const { left, working } = message.round;
    const ends = !goesOn() || left.length + working.length === 0;
    change(store, chat, item.nonce, { round: ends ? undefined : message.round });
    if (!ends) return;
    going.delete(item.nonce);
    settle(chat, item.nonce);
  }

  /** A message that the members have, and that nobody is to be asked any more, stands in their transcripts alone. */
  function settle(chat: string, nonce: string): void {
    const item = outbox.find(chat, nonce);
    if (item?.accepted && !item.round) forget(chat, nonce);
  }

  const without = (asks: readonly Ask[], ask: Ask): Ask[] => asks.filter(({ key }) => key !== ask.key);

  function seat(chat: string, member: string, underWay = false) {
    const sessionKey = roomKey(member, gidOf(chat));
    answering.set(sessionKey, answering.get(sessionKey) ?? []);
    stopped.delete(sessionKey);
    const reply = followReply(store, chat, member, underWay);
    return {
      sessionKey,
      comes: () => reply.comes(),
      leave() {
        const waiting = answering.get(sessionKey) ?? [];
        answering.delete(sessionKey);
        reply.leave();
        for (const free of waiting) free();
      },
    };
  }

  const atWork = (chat: string, member: string): boolean => answering.has(roomKey(member, gidOf(chat)));

  const free = (chat: string, member: string): Promise<void> =>
    new Promise((done) => answering.get(roomKey(member, gidOf(chat)))?.push(done));

  /** True once the gateway has the message for this member, whose reply is followed from then on. */
  async function tell(message: Going, ask: Ask): Promise<Told> {
    const { chat, inline, goesOn } = message;
    const { member, from } = ask;
    const leaveOut = () => note(message, { left: without(message.round.left, ask) });
    while (goesOn() && atWork(chat, member)) await free(chat, member);
    if (!goesOn()) {
      leaveOut();
      return false;
    }
    const before = lastAnswer(chat, member)?.id;
    note(message, { asked: [...new Set([...message.round.asked, member])] });
    const { sessionKey, comes, leave } = seat(chat, member);
    try {
      const letter = {
        sessionKey,
        agentId: member,
        message: messageFor(message, ask),
        idempotencyKey: ask.key,
        attachments: from ? [] : inline,
      };
      await throughBreaks(goesOn, () => post(store, letter));
    } catch (error) {
      leave();
      leaveOut();
      return { why: messageOf(error) };
    }
    if (!from) accepted(message);
    const { left, working } = message.round;
    note(message, { left: without(left, ask), working: [...working, { ...ask, before }] });
    comes().then(async () => {
      leave();
      await handOver(message, { ...ask, before });
      store.tell("ended", { chat, fault: "" });
    });
    return true;
  }

  /** Says who has missed it, unless nobody has got it. */
  async function tellAll(message: Going, asks: readonly Ask[]): Promise<Told[]> {
    const told = await Promise.all(asks.map((ask) => tell(message, ask)));
    const missed = asks.filter((_, place) => typeof told[place] === "object");
    if (missed.length < message.round.asked.length) tellUnasked(message, missed);
    return told;
  }

  /** From now on the message is no longer lost with this window. */
  const accepted = ({ chat, item: { nonce, line }, round }: Going): void =>
    change(store, chat, nonce, {
      line: { ...line, send: undefined },
      message: round.text,
      accepted: clock.now(),
    });

  function answerTo({ chat, item }: Going, { member, before }: Ask): BotLine | undefined {
    const answer = lastAnswer(chat, member);
    const old = answer?.id === before || (answer?.at ?? 0) < (item.line.at ?? 0) - clocksDiffer;
    return old ? undefined : answer;
  }

  /** Whom the answer of that member calls, and who has not got the message. */
  function calledBy({ chat, room, item, round }: Going, answer: BotLine, { member, from }: Ask): Ask[] {
    const isCalled = namedIn(answer.text);
    return room.members
      .filter((other) => other !== member && isCalled(other) && !atWork(chat, other))
      .filter((other) => from === undefined || !round.asked.includes(other))
      .slice(0, mostHandOvers - round.handOvers)
      .map((other, index) => ({
        member: other,
        address: "handoff",
        from: member,
        key: `${item.nonce}-${other}-${round.handOvers + index + 1}`,
      }));
  }

  /** Asks the members whom the answer calls, or says that nobody did as long as that was expected. */
  async function handOver(message: Going, ask: Ask, late = false): Promise<void> {
    await store.pull(message.chat);
    const answer = answerTo(message, ask);
    const ended = stopped.delete(roomKey(ask.member, gidOf(message.chat)));
    const calls = answer && !ended ? calledBy(message, answer, ask) : [];
    if (!answer && !ended && message.goesOn()) void tellBrokenOff(message.chat, ask.member);
    const { left, working, handOvers } = message.round;
    note(message, {
      working: without(working, ask),
      left: late ? left : [...left, ...calls],
      handOvers: handOvers + calls.length,
    });
    if (late) tellUnasked(message, calls);
    else await tellAll(message, calls);
  }

  function complain(chat: string, text: string): void {
    store.fault(chat, text);
    tellAway(store, "unanswered", chat, text);
  }

  /** A member that says nothing has read the message and passed, unless its gateway was started anew meanwhile. */
  async function tellBrokenOff(chat: string, member: string): Promise<void> {
    const { messages } = await askHistory(store, roomKey(member, gidOf(chat)), { limit: 5 });
    if (messages && !atWork(chat, member) && failureOf(messages) === "keep")
      complain(chat, `${store.names()[member] ?? member}回到一半断了，可以 @ 一下再说一次`);
  }

  function tellUnasked({ chat }: Going, asks: readonly Ask[]): void {
    const names = store.names();
    const unasked = [...new Set(asks.map(({ member }) => names[member] ?? member))];
    if (unasked.length > 0) complain(chat, `${unasked.join("、")}还没收到这条消息，可以 @ 一下再说一次`);
  }

  return {
    atWork,
    namedIn,
    untilStopped,
    throughBreaks,
    forget,
    settle,

    /** Asks the members; fails where none of them has taken the message. */
    async begin(
      message: Omit<Going, "round"> & Pick<Round, "text" | "references">,
      members: readonly string[],
      address: Address,
    ): Promise<void> {
      const { text, references, ...about } = message;
      const { nonce } = message.item;
      const left = members.map((member) => ({ member, address, key: `${nonce}-${member}` }));
      const round = { text, references, left, working: [], asked: [], handOvers: 0, at: clock.now() };
      const now: Going = { ...about, round };
      going.set(nonce, now);
      const told = await tellAll(now, left);
      if (told.includes(true)) return;
      const missed = told.find((one) => typeof one === "object");
      throw new Error(missed?.why ?? calledOff);
    },

    /** Takes up what the end of another window broke off, in a room that was just read. */
    async goOn(chat: string, room: Room, item: OutboxItem): Promise<void> {
      const { nonce, line, round } = item;
      if (!round || going.has(nonce)) return;
      const goesOn = untilStopped(chat);
      const inline = lostFiles(item).length > 0 ? undefined : await inlineFiles(store, item).catch(() => {});
      if (going.has(nonce)) return;
      const message: Going = {
        chat,
        room,
        item: { nonce, line },
        round,
        inline: inline ?? [],
        goesOn,
      };
      going.set(nonce, message);
      const late = clock.now() - round.at > freshFor;
      const here = (ask: Ask) => room.members.includes(ask.member);
      const left = round.left.filter(here);
      const working = round.working.filter(here);
      const asks = late || !inline ? [] : left;
      note(message, { left: asks, working });
      if (asks.length < left.length) tellUnasked(message, left);
      const taken = working.map(async (ask) => {
        const { sessionKey, comes, leave } = seat(chat, ask.member, true);
        const idle = isIdle(await askHistory(store, sessionKey, { limit: 1 }));
        if (!idle) await comes();
        leave();
        await handOver(message, ask, idle && late);
      });
      await Promise.all([...taken, tellAll(message, asks)]);
    },

    stop(chat: string): void {
      stops.set(chat, Symbol());
      for (const { nonce } of outbox.of(chat).filter(({ round }) => round)) {
        change(store, chat, nonce, { round: undefined });
        settle(chat, nonce);
      }
    },
  };
}
