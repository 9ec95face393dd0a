import { cut } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { ask } from "../chats/ask.ts";
import { draftUnder, loadDraft } from "../chats/drafts.ts";
import { linkBack } from "../chats/link-back.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine, UserLine } from "../model/lines.ts";
import { newTurn } from "../model/live.ts";
import { filesAlone, gidOf, type Room, roomKey } from "../model/rooms.ts";
import { keyOf } from "../model/session-keys.ts";
import { sendable } from "../model/text.ts";
import { withLines } from "./arrivals.ts";
import type { History, Rooms, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import type { OutboxItem, SendExtra } from "./ops.ts";
import {
  change,
  complete,
  endWarning,
  extraOf,
  mark,
  mediaLine,
  redraw,
  take,
  upload,
  warnIfFleeting,
} from "./post.ts";
import { followReply } from "./replies.ts";
import { type Address, createRounds } from "./rounds.ts";
import { tellAway } from "./told.ts";

const everyone = "@所有人";
/** So long a message waits for a member that can't be read. */
const longestDoubt = 15_000;
const longestTold = 200;

const joined = (lines: readonly UserLine[]): string =>
  lines
    .map(({ text }) => text)
    .filter(Boolean)
    .join("\n\n");

/** A member has taken the message, none has, or one may have. */
type Fate = "taken" | "left" | { unsure: string };

/** How a room's members are asked, and hand on what they are asked. */
export function createRoomSending(
  store: Core & Typing & Sync & History & Rooms,
): Pick<Rooms, "crew" | "follow" | "sendRoom" | "stopRoom" | "settleRoom" | "takeOver"> {
  const { clock, work } = store;
  const { outbox } = work;
  /** Chat id to the members at work there, in the order in which they began. */
  const crews = new Map<string, ReadonlySet<string>>();
  /** Messages that a member may have although no answer said so, and why: the transcripts will tell. */
  const unsure = new Map<string, string>();

  /** Chat id to the messages that came back into its draft. */
  const returned = new Map<string, readonly UserLine[]>();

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
      if (file.ref) references.push(mediaLine(file.ref, file));
      if (!file.blob) continue;
      try {
        references.push(
          mediaLine(await rounds.throughBreaks(goesOn, () => upload(store, chat, nonce, file)), file),
        );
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
    mark(store, chat, nonce, { state: "queued", since: offlineAt, offlineAt });
    warnIfFleeting(store, chat, () => outbox.find(chat, nonce)?.line.send?.state === "queued");
    await linkBack(store);
    mark(store, chat, nonce, { state: "sending", since: clock.now(), offlineAt });
    endWarning(store, chat);
    if (question === undefined) return;
    await store.loadRoom(chat);
    if (isAnswered(chat, question)) throw new Error("这个问题已经在别处答过了");
  }

  async function carry(chat: string, room: Room, item: OutboxItem, extra: SendExtra): Promise<Fate> {
    const { line, attachments } = item;
    const goesOn = rounds.untilStopped(chat);
    const patient = store.snapshot().link.phase !== "ready";
    const { address, members } = addressees(chat, room, line.text, extra);
    await linkFor(chat, item, extra.answers);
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
    const about = {
      chat,
      room,
      item: { nonce: item.nonce, line },
      inline,
      goesOn,
      patient,
      text,
      references,
    };
    const { taken, asked, why } = await rounds.begin(about, members, address);
    if (taken) {
      if (lost.length > 0) store.seed(chat, lost);
      return "taken";
    }
    if (asked) return { unsure: why };
    if (goesOn()) store.fault(chat, "大家都还在忙，这句放回输入框了");
    return "left";
  }

  /** Each member's copy of a message bears the message's own id in its key. */
  const hasArrived = (chat: string, { nonce }: OutboxItem): boolean =>
    linesOf(chat).some((line) => line.role === "user" && line.nonce?.startsWith(nonce));

  /** One window after another, for each adds to what the others got back into the same draft. */
  const returnToDraft = (chat: string, item: OutboxItem): Promise<void> =>
    new Promise((done) => {
      store.locks.request("halvex.returning", async () => {
        await store.catchUp(draftUnder(chat));
        if (outbox.of(chat).some(({ nonce }) => nonce === item.nonce)) putBack(chat, item);
        done();
        await store.saved();
      });
    });

  function putBack(chat: string, item: OutboxItem): void {
    const { nonce, line, attachments } = item;
    const { drafts, replying, faults } = store.snapshot();
    const draft = drafts[chat]?.trim() ?? "";
    const other = loadDraft(store.storage, chat)?.text.trim() ?? "";
    // Those that came back before stand at its beginning, unless the person has changed them.
    const before = returned.get(chat) ?? [];
    const earlier = draft.startsWith(joined(before)) ? before : [];
    const own = draft.slice(joined(earlier).length).trim();
    const all = [...earlier, line].sort((one, next) => (one.at ?? 0) - (next.at ?? 0));
    returned.set(chat, all);
    const behind = [own, draft.includes(other) ? "" : other].filter(Boolean).join("\n\n");
    store.draft(chat, [joined(all), behind].filter(Boolean).join("\n\n"));
    const { quote } = extraOf(item);
    if (quote && !replying[chat]) store.reply(chat, quote);
    store.keepDraft(chat);
    if (faults[chat]) store.explainDraft(chat, faults[chat]);
    rounds.forget(chat, nonce);
    redraw(store, chat, nonce);
    if (attachments.length > 0) store.seed(chat, attachments);
    store.tell("unsent", { chat });
    tellAway(store, "returned", chat, cut(joined(all) || line.files.join("、"), longestTold));
  }

  /** What nobody gets comes back into the draft. */
  async function sendOff(id: string, item: OutboxItem, extra: SendExtra): Promise<void> {
    const room = store.room(id);
    const failed = (error: unknown): Fate => {
      store.fault(id, messageOf(error));
      return "left";
    };
    const fate = room ? await carry(id, room, item, extra).catch(failed) : "left";
    if (fate === "left") await returnToDraft(id, item);
    if (typeof fate === "object") unsure.set(item.nonce, fate.unsure);
    const read = await store.loadRoom(id);
    if (fate === "taken") rounds.settle(id, item.nonce);
    // By clocks that differ the transcript's copy is not known again.
    if (read) redraw(store, id, item.nonce);
    else store.nudge(id);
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
      await reply.comes();
      if (reply.leave()) store.crew(id, member, false);
      store.nudge(id);
    },

    async sendRoom(id, text, extra = {}) {
      const words = sendable(text);
      if (!words && !extra.attachments?.length && !extra.coming) return;
      const { nonce } = take(store, id, words, extra);
      if (extra.quote) store.reply(id);
      const find = () => outbox.find(id, nonce);
      try {
        if (extra.coming) await complete(store, id, nonce, extra);
      } catch (error) {
        store.fault(id, messageOf(error));
        const item = find();
        if (item) await returnToDraft(id, item);
        return;
      }
      const item = find();
      if (item) await sendOff(id, item, extra);
    },

    async stopRoom(id) {
      rounds.stop(id);
      const abort = (member: string) =>
        ask(store, "chat.abort", {
          sessionKey: roomKey(member, gidOf(id)),
          agentId: member,
          userInitiated: true,
        });
      await Promise.all([...(crews.get(id) ?? [])].map(abort));
    },

    settleRoom(id, whole) {
      const room = store.room(id);
      for (const item of outbox.of(id)) {
        const arrived = item.accepted !== undefined || hasArrived(id, item);
        if (arrived && item.round && room) {
          if (unsure.delete(item.nonce)) change(store, id, item.nonce, { accepted: clock.now() });
          void rounds.goOn(id, room, item);
        }
        if (!unsure.has(item.nonce)) continue;
        if (!arrived && !whole && clock.now() - (item.line.at ?? 0) < longestDoubt) continue;
        const why = unsure.get(item.nonce) || "没发出去";
        unsure.delete(item.nonce);
        if (arrived) {
          rounds.forget(id, item.nonce);
          redraw(store, id, item.nonce);
          store.fault(id, "");
        } else {
          store.fault(id, `${why}，这句放回输入框了`);
          void returnToDraft(id, item);
        }
      }
    },

    takeOver(id, items) {
      const send = { state: "sending" as const, since: clock.now() };
      const own = items
        .filter((item) => item.round || !hasArrived(id, item))
        .map((item) => ({ ...item, line: { ...item.line, send: item.accepted ? undefined : send } }));
      const goOn = items.filter(({ line, round }) => line.send?.state === "queued" && !round);
      const goesOn = ({ nonce }: OutboxItem) => goOn.some((item) => item.nonce === nonce);
      for (const item of own) if (!item.accepted && !goesOn(item)) unsure.set(item.nonce, "");
      outbox.set(id, [...own, ...outbox.of(id)]);
      const chat = withLines(
        linesOf(id),
        own.filter((item) => !hasArrived(id, item)),
      );
      store.patch(({ lines }) => ({ lines: { ...lines, [id]: chat } }));
      for (const item of own.filter(goesOn)) void sendOff(id, item, extraOf(item));
      store.nudge(id);
    },
  };
}
