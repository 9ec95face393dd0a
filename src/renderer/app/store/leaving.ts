import { list, record, worded } from "../../../shared/read.ts";
import { keepDraft, loadDrafts } from "../chats/drafts.ts";
import { marksIn, marksOf } from "../chats/gateway-marks.ts";
import { idOf } from "../model/session-keys.ts";
import { comeIn } from "../surroundings/meant.ts";
import { entriesUnder, write } from "../surroundings/surroundings.ts";
import type { Leaving, Sending, Sync, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { readWritten, type Written } from "./saved.ts";
import type { StoreState } from "./state.ts";

/** What was written for a gateway that was left. */
interface Left {
  /** What tells that gateway from others. */
  marks: readonly string[];
  chats: Readonly<Record<string, Written>>;
}

const leftKey = "halvex.left.";

function leftFrom(raw: unknown): Left {
  const { marks, chats } = record(raw);
  const written = Object.entries(record(chats)).map(([chat, entry]) => [chat, readWritten(entry)] as const);
  return { marks: list(marks).map(worded), chats: Object.fromEntries(written) };
}

/** Both texts, and once what they have in common. */
function joined(one: string, other: string): string {
  if (one.includes(other.trim())) return one;
  return other.includes(one.trim()) ? other : `${one}\n\n${other}`;
}

/** What was written for the Bots of one gateway waits for it, and never stands before those of another. */
export function createLeaving(store: Core & Sync & Typing & Sending): Leaving {
  const { storage, uuid, work } = store;
  /** By the id of what was left: the files, as long as this window lasts. */
  const files = new Map<string, StoreState["attached"]>();
  /** What tells the gateway that is there now, and the chats that have told it. */
  const known = new Set<string>();
  const heard = new Set<string>();
  /** The chat that was open as another gateway was to be joined. */
  let open: { marks: readonly string[]; chat: string } | undefined;
  /** What tells the gateway that was left last, until one has told something again. */
  let last: readonly string[] = [];
  // What another window or the last run has left unsent comes a moment later, and is for that gateway, too.
  work.outbox.subscribe(() => {
    const { pairing, phase } = store.snapshot().link;
    if ((pairing || phase === "unpaired") && last.length > 0) work.outbox.setAside(last);
  });

  function giveBack(
    chat: string,
    { text, reply, files: names }: Written,
    held: StoreState["attached"],
  ): void {
    if (!text.trim() && !reply && names.length === 0) return;
    store.patch(({ drafts, replying }) => ({
      drafts: { ...drafts, [chat]: joined(text, drafts[chat] ?? "") },
      replying: { ...replying, [chat]: replying[chat] ?? reply },
    }));
    comeIn(chat);
    store.keepReturned(chat);
    const there = held[chat]?.files ?? [];
    if (there.length > 0) store.attach(chat, (now) => ({ files: [...there, ...now.files] }));
    else if (names.length > 0) store.loseFiles(chat, names);
  }

  /** Gives back what was left for the gateway that is there now. */
  function welcome(): void {
    const same = (marks: readonly string[]) => marks.some((mark) => known.has(mark));
    for (const [chat, items] of work.outbox.takeBack(same)) store.showUnsent(chat, items);
    if (store.quiet) return;
    if (open && same(open.marks)) {
      const { chat } = open;
      open = undefined;
      store.tell("returned", { chat });
    }
    for (const [id, raw] of entriesUnder(storage, leftKey)) {
      const { marks, chats } = leftFrom(raw);
      if (!same(marks)) continue;
      for (const [chat, written] of Object.entries(chats)) giveBack(chat, written, files.get(id) ?? {});
      storage.removeItem(leftKey + id);
      files.delete(id);
    }
  }

  store.on("shown", ({ chat }) => {
    if (heard.has(chat)) return;
    heard.add(chat);
    last = [];
    for (const mark of marksIn(store.snapshot().lines[chat] ?? [])) known.add(mark);
    welcome();
  });

  store.on("inherited", welcome);

  return {
    eraseWritten(chat) {
      const { pinned, hiddenLines } = store.snapshot();
      for (const pin of pinned[chat] ?? []) store.pinLine(chat, pin, "", false);
      store.hideLines(chat, hiddenLines[chat] ?? [], false);
      store.reply(chat);
      store.draft(chat, "");
      store.keepDraft(chat);
      store.attach(chat, () => ({ files: [] }));
      for (const id of work.outbox.chats()) if (id === chat || idOf(id) === chat) work.outbox.set(id, []);
    },

    setAside() {
      known.clear();
      heard.clear();
      const { lines, selection, link } = store.snapshot();
      const marks = marksOf(lines);
      // Nothing was heard of that gateway.
      if (marks.length === 0) return;
      last = marks;
      open = selection !== undefined && link.pairing ? { marks, chat: selection } : undefined;
      work.outbox.setAside(marks);
      store.patch({ rewriting: {} });
      const [id, chats] = [uuid(), {} as Record<string, Written>];
      // What a message that was being written anew had pushed aside comes into the composer as that is emptied.
      for (let more = true; more; ) {
        const { drafts, replying, attached } = store.snapshot();
        more = false;
        store.patch({ drafts: {}, replying: {}, attached: {} });
        for (const chat of Object.keys({ ...drafts, ...replying, ...attached })) {
          const [text, reply, held] = [drafts[chat] ?? "", replying[chat], attached[chat]?.files ?? []];
          if (!text.trim() && !reply && held.length === 0) continue;
          const before = chats[chat];
          const names = held.map(({ name }) => name);
          chats[chat] = {
            text: joined(before?.text ?? "", text),
            reply: before?.reply ?? reply,
            files: [...(before?.files ?? []), ...names],
          };
          if (held.length > 0) files.set(id, { ...files.get(id), [chat]: attached[chat]! });
          more = true;
        }
      }
      if (Object.keys(chats).length > 0) write(storage, leftKey + id, JSON.stringify({ marks, chats }));
      for (const chat of Object.keys(loadDrafts(storage))) keepDraft(storage, chat, { text: "", t: 0 });
    },
  };
}
