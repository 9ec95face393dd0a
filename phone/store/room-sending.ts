import { formerNames } from "../../src/renderer/app/chats/former-names.ts";
import { mentionFinder } from "../../src/renderer/app/model/draft.ts";
import { reasonOf } from "../../src/renderer/app/model/faults.ts";
import { type ChatLine, speakerOf } from "../../src/renderer/app/model/lines.ts";
import { gidOf, isRoom, type Room, roomKey, speakerIn } from "../../src/renderer/app/model/rooms.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { outOfBrackets, quoteOf } from "../../src/renderer/app/model/text.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import { envelope } from "../model/messages.ts";
import type { Chats } from "./chats.ts";
import type { Composers, Departure, SendExtra } from "./composers.ts";
import { type Core, fault, isLinked, NotSent, post, setOut, setTurn } from "./core.ts";
import type { Runs } from "./runs.ts";
import { dropLetter, keepLetter, letters, type Unsent } from "./unsent.ts";

const longestReply = 300_000;
/** What was broken off goes on within this time; later nobody expects it any more. */
const freshFor = 300_000;
const everyone = "@所有人";
const unstopped = "没能停下来：还没连上云电脑";

/** The road of the person's words through a room: its members are asked one after the other. */
export function createRoomSending(core: Core & Chats & Runs & Composers) {
  const { host, clock, storage, snapshot, view } = core;
  const former = formerNames(core);
  /** Rooms whose person wants no more answers. */
  const halted = new Set<string>();
  /** Room chat id to the member who answers now. */
  const speaking = new Map<string, string>();
  /** Room chat id to what ends its wait for the link. */
  const waiting = new Map<string, () => void>();

  /** A Bot that is not listed has none, not even one called "constructor". */
  const names = (): Record<string, string> => {
    const all = Object.fromEntries(
      snapshot().bots.flatMap(({ id, name, room }) => (room ? [] : [[id, name]])),
    );
    return Object.setPrototypeOf(all, null);
  };

  /** Whom a message is for, in the room's order: all that bear a name that it calls, now or before. */
  function addressed(chat: string, { members }: Room, text: string, { to = "", quote }: SendExtra): string[] {
    if (members.includes(to)) return [to];
    const now = names();
    const targets = [...Object.entries(now).map(([id, name]) => ({ id, name })), ...former()];
    const called = mentionFinder(targets)(text).map((part) => typeof part !== "string" && now[part.id]);
    const named = members.filter((id) => called.includes(now[id] ?? id));
    if (text.includes(everyone)) return members;
    if (named.length > 0) return named;
    const quoted = quote && snapshot().lines[chat]?.find(({ id }) => id === quote.id);
    const speaker = (quoted && speakerOf(quoted)) ?? "";
    return members.includes(speaker) ? [speaker] : members;
  }

  /** What was said since that member last spoke. */
  function contextOf(chat: string, member: string, asked: string) {
    const lines = snapshot().lines[chat] ?? [];
    const since = lines.slice(
      lines.findLastIndex((line) => line.role === "bot" && line.speaker === member) + 1,
    );
    return since.flatMap((line: ChatLine) => {
      if (line.role === "user") return line.text === asked ? [] : [{ who: "用户", text: line.text }];
      if (line.role !== "bot") return [];
      return [{ who: speakerIn(names()[line.speaker ?? ""]), text: outOfBrackets(line.text) }];
    });
  }

  const unasked = (members: readonly string[]): string =>
    `${members.map((id) => names()[id] ?? id).join("、")}还没收到这条消息，可以 @ 一下再说一次`;

  /** Hands one member the message, and waits for the answer. */
  async function ask(
    chat: string,
    room: Room,
    me: string,
    { nonce, text, quote }: Unsent,
    has: () => void,
  ): Promise<void> {
    speaking.set(chat, me);
    core.begin(chat, me);
    const sessionKey = roomKey(me, room.gid);
    const words = envelope({ text, room, me, names: names(), context: contextOf(chat, me, text) });
    const message = quote ? `[回复：${quoteOf(quote.text)}]\n${words}` : words;
    const stopped = await core.replyTo(chat, sessionKey, longestReply, async () => {
      await Promise.race([setOut(core), new Promise<void>((end) => waiting.set(chat, end))]);
      if (halted.has(chat)) throw new NotSent("已经停下了");
      // Whoever has it already gets nothing new under the same key.
      await post(core, chat, { sessionKey, agentId: me, message, idempotencyKey: `${nonce}-${me}` });
      has();
    });
    // Maybe on another device.
    if (stopped) halted.add(chat);
  }

  /** Asks those who have not answered yet; true when the message has arrived. */
  async function pass(
    chat: string,
    room: Room,
    departure: Pick<Departure, "letter" | "before">,
  ): Promise<boolean> {
    const { gateway } = core.work;
    const here = () => core.work.gateway === gateway;
    const { members } = departure.letter;
    let { letter } = departure;
    const keep = (change: Partial<Unsent>) => {
      letter = { ...letter, ...change, at: clock.now() };
      if (here()) keepLetter(storage, chat, letter);
    };
    halted.delete(chat);
    try {
      for (const member of members) {
        if (halted.has(chat) || !here()) break;
        await ask(chat, room, member, letter, () => keep({ begun: true }));
        if (halted.has(chat) || !here()) break;
        keep({ members: letter.members.filter((one) => one !== member) });
        await core.load(chat);
      }
      if (here()) core.arrive(chat);
    } catch (error) {
      // Whom the message reached has answered; to write it again would ask them twice.
      const reason = reasonOf(messageOf(error)).replace(/。$/, "");
      if (here() && letter.begun) fault(core, chat, `${reason}，${unasked(letter.members)}`);
      else if (here()) core.comeBack(chat, departure, error);
    }
    speaking.delete(chat);
    if (!here()) return letter.begun === true;
    if (snapshot().faults[chat] === unstopped) fault(core, chat, "");
    setTurn(core, chat);
    if (await core.load(chat)) core.echo(chat);
    core.show(chat);
    return letter.begun === true;
  }

  /** Takes up what the end of a page or of the link broke off. */
  function goOn(): void {
    for (const [chat, letter] of letters(storage)) {
      const room = core.rooms.get(gidOf(chat));
      if (!isRoom(chat) || !room || !letter.begun || speaking.has(chat)) continue;
      const members = letter.members.filter((member) => room.members.includes(member));
      if (members.length === 0) dropLetter(storage, chat);
      else if (clock.now() - letter.at > freshFor) fault(core, chat, unasked(members));
      else {
        fault(core, chat, "");
        void pass(chat, room, { letter: { ...letter, members } });
      }
    }
  }

  core.onArrived((chat, letter) => {
    if (!isRoom(chat)) return;
    keepLetter(storage, chat, { ...letter, back: false, begun: true });
    goOn();
  });

  // The page may end while it is out of sight.
  view.onVisibility(() => {
    for (const [chat, letter] of letters(storage))
      if (speaking.has(chat)) keepLetter(storage, chat, { ...letter, at: clock.now() });
  });

  return {
    names,
    formerNames: former,
    room: (chat: string) => core.rooms.get(gidOf(chat)),
    goOn,

    async sendRoom(chat: string, text: string, extra: SendExtra): Promise<boolean> {
      const room = core.rooms.get(gidOf(chat));
      if (room && !extra.attachments?.length)
        return pass(chat, room, core.depart(chat, text, extra, addressed(chat, room, text, extra)));
      const problem = room ? "群里暂时发不了附件，单独发给某个 Bot 吧" : "这个群聊不在了，没有发出去";
      core.refuse(chat, text, extra, problem);
      return false;
    },

    async stopRoom(chat: string): Promise<void> {
      halted.add(chat);
      waiting.get(chat)?.();
      const gid = gidOf(chat);
      // Another device may have asked, and several at once.
      const abort = (agentId: string) =>
        host.call("chat.abort", { sessionKey: roomKey(agentId, gid), agentId, userInitiated: true });
      await Promise.allSettled((core.rooms.get(gid)?.members ?? []).map(abort));
      if (isLinked(core)) core.stopped(chat, roomKey(speaking.get(chat) ?? "", gid));
      // What waits for the link has not left yet, and then comes back.
      else if (snapshot().live[keyOf(chat)]?.runId) fault(core, chat, unstopped);
    },
  };
}

export type RoomSending = ReturnType<typeof createRoomSending>;
