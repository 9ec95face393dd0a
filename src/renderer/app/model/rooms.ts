import { cut, isRecord, jsonRecord, moment, record, texts } from "../../../shared/read.ts";
import { roomMark } from "../../../shared/rooms.ts";
import { nameIn } from "../../../shared/visible.ts";
import type { ChatLine, UserLine } from "./lines.ts";
import { keepUnchanged } from "./same.ts";
import { outOfBrackets, pass, said } from "./text.ts";

/** A chat with several Bots; the gateway knows it only as one session per member. */
export interface Room {
  gid: string;
  name: string;
  /** Bot ids, in order. */
  members: string[];
}

export const roomId = (gid: string): string => `room:${gid}`;

export const isRoom = (chat: string): boolean => chat.startsWith("room:");

export const gidOf = (chat: string): string => chat.slice(5);

export const roomKey = (member: string, gid: string): string => `agent:${member}:group-${gid}`;

const memberKey = /^agent:([^:]+):group-([a-z\d]+)$/;

export function parseRoomKey(key: string): { member: string; gid: string } | undefined {
  const [, member, gid] = memberKey.exec(key) ?? [];
  return member && gid ? { member, gid } : undefined;
}

/** The session label that carries the room; each member's session has the same. */
export const roomLabel = ({ name, members, gid }: Omit<Room, "gid"> & { gid?: string }): string =>
  roomMark + JSON.stringify({ name, members, gid });

export const newGid = (now = Date.now(), random = Math.random): string =>
  `g${now.toString(36)}${random().toString(36).slice(2, 6)}`;

/** The rooms that a session list holds, newest first; of a room's labels the newest counts. */
export function roomsFrom(sessions: readonly unknown[]): Room[] {
  const found = new Map<string, { room: Room; at: number }>();
  for (const session of sessions) {
    const { key, label, updatedAt } = record(session);
    const gid = typeof key === "string" ? parseRoomKey(key)?.gid : undefined;
    const at = moment(updatedAt) ?? 0;
    if (!gid || (found.get(gid)?.at ?? Number.NEGATIVE_INFINITY) >= at) continue;
    const told =
      typeof label === "string" && label.startsWith(roomMark) && jsonRecord(label.slice(roomMark.length));
    if (!isRecord(told)) continue;
    const name = nameIn(told.name) ?? "群聊";
    const members = [...new Set(texts(told.members))];
    found.set(gid, { room: { gid, name, members }, at });
  }
  return [...found.values()].sort((a, b) => b.at - a.at).map(({ room }) => room);
}

/** A room's lines of one member, as its own session tells them. */
export interface RoomPart {
  member: string;
  lines: readonly ChatLine[];
}

/** Copies of one message to several members are less than this apart. */
export const sameMessage = 180_000;

const ownId = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}(?=-)/i;

/** Each member's copy of a message bears the message's own id in its key. */
export const messageIdOf = ({ nonce = "" }: UserLine): string | undefined => ownId.exec(nonce)?.[0];

/** What names a message in each member's copy. The id alone doesn't: a guest could send other words under it. */
export function copyName(line: UserLine): string | undefined {
  const id = messageIdOf(line);
  return id && `${id} ${asWritten(line).text}`;
}

/** Whether both lines show one message: by its name, or where one has none by words and time. */
function sameAsked(one: UserLine, other: UserLine): boolean {
  const [name, otherName] = [copyName(one), copyName(other)];
  if (name && otherName) return name === otherName;
  return one.text === other.text && Math.abs((one.at ?? 0) - (other.at ?? 0)) < sameMessage;
}

/** A message may reach one member after others have answered: each copy gets the time of the first. */
export function askedAtOnce<P extends RoomPart>(parts: readonly P[]): P[] {
  const first = new Map<string, number>();
  for (const line of parts.flatMap(({ lines }) => lines)) {
    const name = line.role === "user" && copyName(line);
    if (name && line.at) first.set(name, Math.min(line.at, first.get(name) ?? line.at));
  }
  const timed = (line: ChatLine): ChatLine => {
    const at = line.role === "user" ? first.get(copyName(line) ?? "") : undefined;
    return at === undefined || at === line.at ? line : { ...line, at };
  };
  return parts.map((part) => ({ ...part, lines: part.lines.map(timed) }));
}

/** What the members got of the person's messages, by what tells them apart. */
function createCopies<T extends { line: UserLine }>() {
  const named = new Map<string, T[]>();
  const unnamed = new Map<string, T[]>();
  const worded = new Map<string, T[]>();
  const add = (table: Map<string, T[]>, key: string, entry: T) => {
    const known = table.get(key);
    if (known) known.push(entry);
    else table.set(key, [entry]);
  };
  return {
    add(entry: T): void {
      const { line } = entry;
      const id = messageIdOf(line);
      if (id) add(named, id, entry);
      else add(unnamed, line.text, entry);
      add(worded, line.text, entry);
    },
    /** The first one that shows the same message. */
    find(line: UserLine, fits: (entry: T) => boolean = () => true): T | undefined {
      const id = messageIdOf(line);
      const near = id ? [...(named.get(id) ?? []), ...(unnamed.get(line.text) ?? [])] : worded.get(line.text);
      return near?.find((one) => fits(one) && sameAsked(one.line, line));
    },
  };
}

/** Finds the person's line of the room that shows a message as a member got it. */
export function copiesIn(lines: readonly ChatLine[]): (line: UserLine) => UserLine | undefined {
  const copies = createCopies<{ line: UserLine }>();
  for (const line of lines) if (line.role === "user") copies.add({ line });
  return (line) => copies.find(line)?.line;
}

/**
 * The room's one timeline: each of the person's messages once, and what the members said and showed. Lines that
 * say what they said `before` keep their identity.
 */
export function mergeRoom(parts: readonly RoomPart[], before: ChatLine[] = []): ChatLine[] {
  const asked: (Timed & { line: UserLine; members: Set<string> })[] = [];
  const copies = createCopies<(typeof asked)[number]>();
  const answers: Timed[] = [];
  for (const { member, lines } of parts) {
    let time = 0;
    for (const line of lines) {
      time = line.at || time;
      if (line.role !== "user") {
        const answer = answerOf(line, member);
        if (answer) answers.push({ line: answer, time });
        continue;
      }
      // Words that a member got twice were said twice.
      const known = copies.find(line, ({ members }) => !members.has(member));
      if (known) {
        known.members.add(member);
        // That emoji may be all that the member answers.
        const { reaction = line.reaction } = known.line;
        if (reaction !== known.line.reaction) known.line = { ...known.line, reaction };
      } else {
        const fresh = { line: asWritten(line), time, members: new Set([member]) };
        asked.push(fresh);
        copies.add(fresh);
      }
    }
  }
  const merged = [...asked, ...answers].sort((a, b) => a.time - b.time);
  return keepUnchanged(
    before,
    merged.map(({ line }) => line),
  );
}

/** What the members read where the person sent files without a word. */
export const filesAlone = (files: readonly string[]): string => `（发了 ${files.join("、")}）`;

const asWritten = (line: UserLine): UserLine =>
  line.files.length > 0 && /^（发了 .+）$/.test(line.text) ? { ...line, text: "" } : line;

interface Timed {
  line: ChatLine;
  time: number;
}

const answers = new WeakMap<ChatLine, ChatLine | undefined>();

/** A member's line as the room shows it, made once. */
function answerOf(line: ChatLine, speaker: string): ChatLine | undefined {
  if (!answers.has(line)) answers.set(line, asSaid(line, speaker));
  return answers.get(line);
}

function asSaid(line: ChatLine, speaker: string): ChatLine | undefined {
  const id = `${speaker}-${line.id}`;
  switch (line.role) {
    case "bot": {
      const text = said(line.text);
      return text || line.files.length > 0 ? { ...line, id, text, speaker } : undefined;
    }
    case "card":
    case "ask":
    case "form":
    case "thread":
      return { ...line, id, speaker };
  }
}

export interface EnvelopeInput {
  /** The message as this member is to read it. */
  text: string;
  room: Room;
  /** The member who gets it. */
  me: string;
  /** Bot id to display name. */
  names: Readonly<Record<string, string>>;
  /** What was said since this member last spoke, oldest first. */
  context: readonly { who: string; text: string }[];
  address: "named" | "reply" | "handoff" | "open";
  /** Who handed the message over. */
  from?: string;
}

const rule =
  "[group-rule: This is a group chat: your reply goes straight to the group and everyone can see it. " +
  "Say only what you need to, in one or two sentences, in the user's language; do not repeat what others " +
  "already said; no first-meeting introductions. Keep your reply in the group; don't message the user " +
  "privately about it. To hand over to another member, write @their name in your reply. Things that need " +
  "only the user (passwords, logins, API keys, payment details, approving a command, private email or " +
  "messages) don't belong in the group: say in one sentence that you'll handle it in your own chat with the " +
  "user, and don't open secure forms or secret cards here. If the user wants you to do something in this " +
  "group on a schedule, create the scheduled task with sessionTarget set to session: plus the group session " +
  `above, so the result lands in the group. If this message does not need a reply from you, answer only ${pass}.]`;

/** Who said it, for another Bot to read: none passes for the person by its name. */
export const speakerIn = (name = "某个 Bot"): string =>
  /^[^\p{L}\p{N}]*(用户|主人|我|系统|(the )?(user|owner)|system)[^\p{L}\p{N}]*$/iu.test(name)
    ? "某个 Bot"
    : outOfBrackets(name);

/** What one member of a room gets to read: the message, and lines that say how to answer in a group. */
export function envelope({ text, room, me, names, context, address, from }: EnvelopeInput): string {
  const nameOf = (bot: string) => outOfBrackets(names[bot] || bot);
  const reasons = {
    named: () => "The user @-mentioned you, so this message is for you: answer it.",
    reply: () => "The user replied to your message, so this is for you: answer it.",
    handoff: () =>
      `${from ? nameOf(from) : "Another member"} handed this over to you with an @-mention in the group: ` +
      "pick it up and answer in the group.",
    open: () =>
      "Every member got this message at the same time and decides for themselves. Answer only if it falls " +
      `within your role or you have something the others won't cover; otherwise answer only ${pass}. ` +
      "Silence is normal: most messages are for one or two members.",
  };
  return [
    text,
    ...(address === "handoff" ? [`[group-handoff: ${from ?? ""}]`] : []),
    `[group: "${room.name}" | members: ${room.members.map(nameOf).join(", ")} | you are: ${nameOf(me)}` +
      ` | your session for this group: ${roomKey(me, room.gid)}]`,
    ...context.slice(-10).map(({ who, text: words }) => `[group-context: ${who}: ${flat(words)}]`),
    `[group-turn: ${reasons[address]()}]`,
    rule,
  ].join("\n");
}

function flat(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  return line.length > 300 ? `${cut(line, 300)}…` : line;
}
