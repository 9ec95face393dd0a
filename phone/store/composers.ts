import type { Quote } from "../../src/renderer/app/chats/drafts.ts";
import { farewellTo, unsentWords } from "../../src/renderer/app/chats/farewell.ts";
import { marksIn, marksOf } from "../../src/renderer/app/chats/gateway-marks.ts";
import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { reasonOf } from "../../src/renderer/app/model/faults.ts";
import type { ChatLine, UserLine } from "../../src/renderer/app/model/lines.ts";
import { equal } from "../../src/renderer/app/model/same.ts";
import { quoteOf } from "../../src/renderer/app/model/text.ts";
import { comeIn } from "../../src/renderer/app/surroundings/meant.ts";
import { remember as rememberSent } from "../../src/renderer/app/surroundings/sent.ts";
import { wait } from "../../src/shared/clock.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import { type Chats, isCopy } from "./chats.ts";
import { type Core, fault, NotSent } from "./core.ts";
import type { Listing } from "./listing.ts";
import type { Marks } from "./marks.ts";
import { holds, namesOf, returnedIn } from "./state.ts";
import {
  type Aside,
  asides,
  attachedIds,
  dropAside,
  dropLetter,
  keepAside,
  keepDrafts,
  keepFarewell,
  keepLetter,
  keepReturned,
  letters,
  type Unsent,
} from "./unsent.ts";

const brokenOff = "上次离开时它还在路上";
/** So long a message waits to hear what has arrived before it. */
const patience = 5000;

export interface SendExtra {
  quote?: Quote;
  mentions?: readonly { id: string; name: string }[];
  attachments?: readonly Attachment[];
  /** The line whose question or card the text answers. */
  answers?: string;
  /** The member of a room for whom alone it is. */
  to?: string;
}

/** A message as it leaves the composer. */
export interface Departure {
  line: UserLine & { nonce: string };
  letter: Unsent;
  /** What stood in the composer with these words, though the gateway may have it. */
  before?: Doubted;
}

type Doubted = Unsent & { problem: string };

/** What stands in the composers, and what has left them and may not have arrived. */
export function createComposers(core: Core & Marks & Chats & Listing) {
  const { clock, storage, files: waiting, uuid, snapshot, patch } = core;
  /** Chat id to the message that stands in the composer again, though the gateway may have it. */
  const doubts = new Map<string, Doubted>();
  const hearers: ((chat: string, letter: Unsent) => void)[] = [];
  /** The names of Bots that were deleted, by id. */
  const gone = new Map<string, string>();

  const filesOf = (ids: readonly string[]): Attachment[] => ids.flatMap((id) => waiting.held.get(id) ?? []);

  const attached = attachedIds(storage).map(([chat, ids]) => [chat, filesOf(ids)] as const);
  patch({ files: Object.fromEntries(attached) });
  const keep = keepDrafts(core);

  /** Nothing that was written is lost: it stands in the composer again, above what was written since. */
  function giveBack(
    chat: string,
    { text, quote, files: ids }: Pick<Unsent, "text" | "quote" | "files">,
  ): void {
    const stands = holds(snapshot(), chat, text);
    patch(({ drafts, replying, files }) => {
      const there = files[chat] ?? [];
      const returned = filesOf(ids).filter(({ id }) => !there.some((file) => file.id === id));
      const words = [text, drafts[chat]].filter((part) => part?.trim()).join("\n\n");
      return {
        ...(!stands && { drafts: { ...drafts, [chat]: words } }),
        replying: { ...replying, [chat]: replying[chat] ?? quote },
        ...(returned.length > 0 && { files: { ...files, [chat]: [...returned, ...there] } }),
      };
    });
    comeIn(chat);
    // Before anything says that it stands there.
    keep();
    if (ids.some((id) => !waiting.held.has(id))) fault(core, chat, "附件没有留住，重新加上再发一次");
  }

  const wordsOf = ({ text, files: ids }: Pick<Unsent, "text" | "files">) => text || namesOf(filesOf(ids));

  /** The list tells of what did not go out, for the composer is out of sight there. */
  function mark(chat: string, words = ""): void {
    keepReturned(storage, chat, words);
    patch(({ returned }) => ({ returned: { ...returned, [chat]: words } }));
  }

  /** It had arrived after all: whoever found it in the composer would send it twice. */
  function takeBack(chat: string, { text, quote, files: ids }: Unsent, problem: string): void {
    mark(chat);
    const stands = holds(snapshot(), chat, text);
    patch(({ drafts, replying, files, faults }) => ({
      ...(stands && { drafts: { ...drafts, [chat]: (drafts[chat] ?? "").slice(text.length).trimStart() } }),
      ...(ids.length > 0 && {
        files: { ...files, [chat]: (files[chat] ?? []).filter(({ id }) => !ids.includes(id)) },
      }),
      ...(quote && equal(replying[chat], quote) && { replying: { ...replying, [chat]: undefined } }),
      ...(problem && faults[chat] === problem && { faults: { ...faults, [chat]: "" } }),
    }));
  }

  const noteFiles = (chat: string, { nonce, text, at, files: ids }: Unsent) =>
    void rememberSent(nonce, { bot: chat, text, at }, filesOf(ids));

  function doubt(chat: string, letter: Unsent, problem: string): void {
    doubts.set(chat, { ...letter, problem });
    keepLetter(storage, chat, { ...letter, back: true });
  }

  /** The page that had sent it is gone. What a room has begun to answer goes on by itself. */
  function recover(chat: string, letter: Unsent): void {
    if (letter.begun) return;
    core.withdraw(chat, letter.nonce);
    const words = wordsOf(letter);
    // The person may have deleted since what stood in the composer again.
    if (!letter.back || returnedIn(snapshot(), chat, words)) {
      mark(chat, words);
      if (letter.at > 0) fault(core, chat, brokenOff);
    }
    if (!letter.back) giveBack(chat, letter);
    doubt(chat, letter, snapshot().faults[chat] ?? "");
  }

  function arrive(chat: string): void {
    dropLetter(storage, chat);
    keep();
  }

  function resolve(): void {
    const { lines, loaded } = snapshot();
    for (const [chat, { problem, ...letter }] of doubts) {
      if (!loaded[chat] || !lines[chat]?.some((line) => isCopy(line, letter.nonce))) continue;
      doubts.delete(chat);
      takeBack(chat, letter, problem);
      // The page that sent it may have ended before it had noted what the message carried.
      noteFiles(chat, letter);
      arrive(chat);
      for (const hear of hearers) hear(chat, letter);
    }
  }

  let left = asides(storage);
  let looked: Readonly<Record<string, ChatLine[]>> = {};
  /** What was written for a gateway that was left stands there again once its chats do. */
  function welcome(): void {
    const { lines } = snapshot();
    if (left.length === 0 || lines === looked) return;
    const news = Object.entries(lines).filter(([chat, all]) => all !== looked[chat]);
    looked = lines;
    const known = new Set(news.flatMap(([, all]) => marksIn(all)));
    for (const [id, { marks, chats }] of left) {
      if (!marks.some((mark) => known.has(mark))) continue;
      left = left.filter(([other]) => other !== id);
      for (const [chat, { letter, ...written }] of Object.entries(chats)) {
        giveBack(chat, written);
        if (letter) recover(chat, letter);
      }
      dropAside(storage, id);
    }
  }

  /** Words that stand in no composer any more wait in the list until the person has read them. */
  function bidFarewell(words: string): void {
    const farewell = words && [snapshot().farewell, words].filter(Boolean).join("\n");
    keepFarewell(storage, farewell);
    patch({ farewell });
  }

  /** Another Bot may come to bear its id. What was written to it on this device the person keeps in sight. */
  function bury(bot: string, open = false): void {
    const { drafts, files } = snapshot();
    const names = files[bot]?.map(({ name }) => name) ?? [];
    const words = unsentWords(drafts[bot]?.trim() ?? "", names);
    if ((words.length > 0 || open) && !core.work.removed.has(bot)) {
      bidFarewell(farewellTo(gone.get(bot) ?? "", words));
    }
    doubts.delete(bot);
    dropLetter(storage, bot);
    patch(({ drafts, replying, files }) => ({
      drafts: { ...drafts, [bot]: "" },
      replying: { ...replying, [bot]: undefined },
      files: { ...files, [bot]: [] },
    }));
    mark(bot);
    keep();
  }

  function reply(chat: string, line?: Quote): void {
    patch(({ replying }) => ({ replying: { ...replying, [chat]: line } }));
  }

  for (const [chat, letter] of letters(storage)) recover(chat, letter);
  core.onDeleted((bot) => {
    gone.set(bot.id, bot.name);
    const { selection, covered } = snapshot();
    bury(bot.id, selection === bot.id && !covered);
  });
  core.subscribe(resolve);
  core.subscribe(welcome);

  return {
    /** Heard by `useDraft` alone: each key brings one, and the list shows them once the chat is left. */
    draft(chat: string, text: string): void {
      patch(({ drafts }) => ({ drafts: { ...drafts, [chat]: text } }), true);
    },

    /** Begins a text below what the person is writing. */
    addToDraft(chat: string, text: string): void {
      patch(({ drafts }) => ({
        drafts: { ...drafts, [chat]: [drafts[chat]?.trimEnd(), text].filter(Boolean).join("\n\n") },
      }));
    },

    reply,

    /** So many files more, or fewer, are being read for the chat's next message, whoever looks there. */
    expectFiles: (chat: string, count: number) =>
      patch(({ coming }) => ({ coming: { ...coming, [chat]: (coming[chat] ?? 0) + count } })),

    /** The files that wait in the chat's composer. */
    attach: (chat: string, next: (files: readonly Attachment[]) => readonly Attachment[]) =>
      patch(({ files }) => ({ files: { ...files, [chat]: next(files[chat] ?? []) } })),

    /** Puts what can't be sent back into the composer. */
    refuse(chat: string, text: string, { quote, attachments = [] }: SendExtra, problem: string): void {
      waiting.add(attachments);
      const letter = { text, quote, files: attachments.map(({ id }) => id) };
      giveBack(chat, letter);
      mark(chat, wordsOf(letter));
      fault(core, chat, problem);
    },

    /** Shows a message from the moment it is sent, and keeps it until it has arrived. */
    depart(chat: string, text: string, extra: SendExtra, members: string[] = []): Departure {
      const { quote, attachments = [], answers } = extra;
      const files = attachments.map(({ id }) => id);
      const before = doubts.get(chat);
      doubts.delete(chat);
      gone.delete(chat);
      const again =
        before?.text === text && equal(before.quote, quote) && equal(before.files, files)
          ? before
          : undefined;
      // A card may say again, or otherwise, what still stands in the composer.
      if (before && (again || (answers !== undefined && before.answers === answers)))
        takeBack(chat, before, before.problem);
      // Under the same key it arrives only once.
      const nonce = again?.nonce ?? uuid();
      const at = clock.now();
      const letter: Unsent = { nonce, text, quote, files, members, at, answers };
      waiting.add(attachments);
      keepLetter(storage, chat, letter);
      noteFiles(chat, letter);
      const line = {
        id: nonce,
        role: "user" as const,
        text,
        files: attachments.map(({ name }) => name),
        ...(quote && { quote: quoteOf(quote.text) }),
        ...(extra.to !== undefined && { to: extra.to }),
        at,
        nonce,
      };
      if (quote) reply(chat);
      core.markSeen(chat);
      core.echo(chat, line);
      fault(core, chat, "");
      mark(chat);
      return { line, letter, before };
    },

    /** The person may have written on behind words that had arrived, unnoticed: those are not said again. */
    async withoutSaid(chat: string, departure: Departure): Promise<Departure> {
      const { line, letter, before } = departure;
      if (!before || before.nonce === letter.nonce) return departure;
      const rest = letter.text.slice(before.text.length);
      const behind = letter.text.startsWith(before.text) && !/^\S/.test(rest);
      const beside = returnedIn(snapshot(), chat, wordsOf(before)) !== "";
      if (!behind && !beside) return departure;
      await Promise.race([core.load(chat), wait(clock, patience)]);
      if (!snapshot().lines[chat]?.some((one) => isCopy(one, before.nonce))) return departure;
      // Such as a card's answer, while they still stand in the composer.
      if (beside) takeBack(chat, before, before.problem);
      if (!behind) return departure;
      const text = rest.trimStart();
      const files = letter.files.filter((id) => !before.files.includes(id));
      if (text === "" && files.length === 0) return departure;
      const left = {
        line: { ...line, text, files: filesOf(files).map(({ name }) => name) },
        letter: { ...letter, text, files },
      };
      keepLetter(storage, chat, left.letter);
      noteFiles(chat, left.letter);
      core.echo(chat, left.line);
      core.show(chat);
      return left;
    },

    arrive,

    /** The person has read what they had written to Bots that are gone. */
    endFarewell: (): void => bidFarewell(""),

    /** It did not get through, as far as is known. */
    comeBack(chat: string, { letter, before }: Pick<Departure, "letter" | "before">, error: unknown): void {
      const problem = reasonOf(messageOf(error));
      core.withdraw(chat, letter.nonce);
      giveBack(chat, letter);
      mark(chat, wordsOf(letter));
      fault(core, chat, problem);
      // What surely was not sent leaves open what was in doubt before, but a card may be answered again.
      const known = letter.answers !== undefined && (!before || before.answers === letter.answers);
      const again = known ? { ...letter, at: 0 } : before;
      const open = error instanceof NotSent ? again : letter;
      if (open) doubt(chat, open, problem);
      else dropLetter(storage, chat);
      resolve();
      if (gone.has(chat)) bury(chat);
    },

    /** Hears of messages that were in the composer again and had arrived after all. */
    onArrived: (listener: (chat: string, letter: Unsent) => void) => void hearers.push(listener),

    /** The gateway was left: what was written for it waits for the day when it is there again. */
    setAside(): void {
      const { lines, drafts, replying, files } = snapshot();
      const marks = marksOf(lines);
      // Nothing was heard of that gateway.
      if (marks.length === 0) return;
      const onWay = new Map(letters(storage));
      const written = new Set([...Object.keys({ ...drafts, ...replying, ...files }), ...onWay.keys()]);
      const chats: Record<string, Aside["chats"][string]> = {};
      for (const chat of written) {
        const text = drafts[chat] ?? "";
        const [quote, letter] = [replying[chat], onWay.get(chat)];
        const ids = files[chat]?.map(({ id }) => id) ?? [];
        if (text.trim() || quote || letter || ids.length > 0)
          chats[chat] = { text, quote, files: ids, letter };
      }
      if (Object.keys(chats).length > 0) {
        const aside = [uuid(), { marks, chats }] as const;
        keepAside(storage, ...aside);
        left = [...left, [...aside]];
        looked = lines;
      }
      for (const chat of onWay.keys()) dropLetter(storage, chat);
      doubts.clear();
      for (const chat of Object.keys(snapshot().returned)) mark(chat);
      patch({ drafts: {}, replying: {}, files: {} });
      keep();
    },
  };
}

export type Composers = ReturnType<typeof createComposers>;
