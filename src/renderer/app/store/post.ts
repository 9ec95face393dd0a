import { wait } from "../../../shared/clock.ts";
import { record } from "../../../shared/read.ts";
import { missedLink } from "../../../shared/unheard.ts";
import { linkBack } from "../chats/link-back.ts";
import { lastSaid } from "../model/answers.ts";
import type { Attachment } from "../model/attachments.ts";
import type { ChatLine, SendState, UserLine } from "../model/lines.ts";
import { quoteOf, sendable } from "../model/text.ts";
import { remember } from "../surroundings/sent.ts";
import type { Core } from "./core.ts";
import type { OutboxItem, SendExtra } from "./ops.ts";
import { uploadFile } from "./upload.ts";

// What the roads of a message have in common: the one to a Bot and the one to a room.

/** By then the transcript shows a message that the gateway has accepted. */
export const shownAfter = 3000;
export const calledOff = "停下了，没有发出去";
export const forgotten = "Bot 那边出了故障，这条没留下来";
/** What waits behind a reply is stopped with it. */
export const unasked = "排在后面的消息还没轮到，也一起停下了。要问的话，请再发一次。";

const fleeting = "磁盘满了，没发出去的消息存不下来，发出去之前请不要关掉窗口。";

/** By then a window has heard that the link is gone. */
const breakShows = 1000;

export const fault = (core: Core, chat: string, text: string): void =>
  core.patch(({ faults }) => ({ faults: { ...faults, [chat]: text } }));

/** Says so where words that still wait would be gone with their window. */
export async function warnIfFleeting(core: Core, chat: string, waits: () => boolean): Promise<void> {
  const lasts = await core.work.outbox.lasts();
  if (!lasts && waits()) fault(core, chat, fleeting);
}

/** Once nothing waits any more there is nothing to lose. */
export function endWarning(core: Core, chat: string): void {
  if (core.snapshot().faults[chat] === fleeting) fault(core, chat, "");
}

/** Shows what the person wrote, and keeps it until somebody has it. */
export function take(core: Core, chat: string, text: string, extra: SendExtra): OutboxItem {
  const { attachments = [], quote, to, answers } = extra;
  const quoted = quote && quoteOf(quote.text);
  const lines = core.snapshot().lines[chat] ?? [];
  const nonce = core.uuid();
  const at = core.clock.now();
  const line: UserLine = {
    id: nonce,
    role: "user",
    text,
    files: attachments.map(({ name }) => name),
    ...(quoted && { quote: quoted }),
    ...(to !== undefined && { to }),
    at,
    send: { state: "sending", since: at },
  };
  remember(nonce, { bot: chat, text, at }, attachments);
  const after = lines.at(-1)?.id;
  const item: OutboxItem = {
    line,
    message: text,
    attachments,
    nonce,
    after,
    ...(quote?.id && { quoted: quote.id }),
    ...(answers !== undefined && { answers, said: lastSaid(lines) }),
    ...(extra.coming && { coming: true }),
  };
  const { outbox } = core.work;
  outbox.set(chat, [...outbox.of(chat), item]);
  core.patch(({ lines, faults, entry }) => ({
    lines: { ...lines, [chat]: [...(lines[chat] ?? []), line] },
    faults: { ...faults, [chat]: "" },
    // Whoever writes has seen what was new.
    ...(entry?.id === chat && { entry: undefined }),
  }));
  core.tell("written", { chat });
  return item;
}

/** For whom and what it is, when it is sent once more. */
export const extraOf = ({ line: { quote, to }, quoted = "", answers }: OutboxItem): SendExtra => ({
  ...(quote !== undefined && { quote: { id: quoted, text: quote } }),
  to,
  answers,
});

/** Changes a message that is on its way, and its line wherever that stands now. */
export function change(core: Core, chat: string, nonce: string, news: Partial<OutboxItem>): void {
  const { outbox } = core.work;
  outbox.set(
    chat,
    outbox.of(chat).map((item) => (item.nonce === nonce ? { ...item, ...news } : item)),
  );
  if (news.line) redraw(core, chat, nonce, news.line);
}

/** Says how far a message has come, with whatever else has changed about it. */
export function mark(
  core: Core,
  chat: string,
  nonce: string,
  send?: SendState,
  news?: Partial<OutboxItem>,
): void {
  const item = core.work.outbox.find(chat, nonce);
  if (item) change(core, chat, nonce, { ...news, line: { ...item.line, send } });
}

/** The message stays here until something else happens. */
export async function rest(core: Core, chat: string, nonce: string, send: SendState): Promise<void> {
  mark(core, chat, nonce, send, { posted: undefined });
  await warnIfFleeting(core, chat, () => core.work.outbox.find(chat, nonce)?.line.send === send);
}

/** It stays where it stands, to be sent again or taken away. */
export function fail(core: Core, chat: string, nonce: string, error: string): void {
  void rest(core, chat, nonce, { state: "failed", since: core.clock.now(), error });
  core.tell("unsent", { chat });
}

/** Puts another line in the place of one, or takes it away. */
export const redraw = (core: Core, chat: string, id: string, line?: ChatLine): void =>
  core.patch(({ lines }) => {
    const before = lines[chat] ?? [];
    const place = before.findLastIndex((one) => one.id === id);
    if (place < 0) return {};
    return { lines: { ...lines, [chat]: line ? before.with(place, line) : before.toSpliced(place, 1) } };
  });

/** Adds to a message what was still to come when it was sent; answers its text. */
export async function complete(
  core: Core,
  chat: string,
  nonce: string,
  { coming }: SendExtra,
): Promise<string | undefined> {
  const { text, attachments } = (await coming) ?? {};
  const item = core.work.outbox.find(chat, nonce);
  if (!item) return undefined;
  const line = { ...item.line };
  if (text !== undefined) line.text = sendable(text);
  if (attachments) {
    line.files = attachments.map(({ name }) => name);
    void remember(nonce, { bot: chat, text: line.text, at: line.at ?? core.clock.now() }, attachments);
  }
  change(core, chat, nonce, { line, coming: undefined, ...(attachments && { attachments }) });
  return line.text;
}

/** Uploads a large file of a message, whose line shows how far they all have come. */
export function upload(core: Core, chat: string, nonce: string, file: Attachment, signal?: AbortSignal) {
  const find = () => core.work.outbox.find(chat, nonce);
  const large = find()?.attachments.filter(({ blob }) => blob) ?? [];
  const sizeOf = (files: readonly Attachment[]) => files.reduce((sum, { size }) => sum + size, 0);
  const before = sizeOf(large.slice(0, large.indexOf(file)));
  const tell = (bytes: number) => {
    const line = find()?.line;
    if (line?.send?.state !== "sending") return;
    const uploaded = (before + bytes) / sizeOf(large);
    redraw(core, chat, nonce, { ...line, send: { ...line.send, uploaded } });
  };
  return uploadFile(core.host, file, tell, signal);
}

/** Errors that another attempt can't change. */
export const hopeless =
  /invalid|forbidden|unauthori[sz]ed|too large|not allowed|denied|unknown method|missing scope|member|成员|太大|请重新添加/i;

interface Letter {
  sessionKey: string;
  agentId: string;
  message: string;
  /** The same for every attempt, so that the gateway takes the message once. */
  idempotencyKey: string;
  /** Files that travel in the message itself. */
  attachments?: readonly Attachment[];
}

/** Hands the gateway a message; answers the run that it began, whose events then find their session. */
export async function post(core: Core, { attachments = [], ...letter }: Letter): Promise<string | undefined> {
  const files = attachments.map(({ type, mimeType, name, content, origin, size }) => ({
    type,
    mimeType,
    fileName: name,
    content,
    origin,
    sizeBytes: size,
  }));
  const answer = await core.host.call("chat.send", {
    ...letter,
    ...(files.length > 0 && { attachments: files }),
  });
  const { runId } = record(answer);
  if (typeof runId !== "string") return undefined;
  core.work.runs.set(runId, letter.sessionKey);
  return runId;
}

/** The same for whoever doesn't try again: where the link is gone or breaks before the answer, it is handed over once more, unless `back` fails. */
export async function postThrough(
  core: Core,
  letter: Letter,
  back?: () => Promise<void>,
): Promise<string | undefined> {
  try {
    return await post(core, letter);
  } catch (error) {
    if (!missedLink(error)) throw error;
    await wait(core.clock, breakShows);
    await linkBack(core);
    await back?.();
    return post(core, letter);
  }
}

/** The line that tells a Bot of an uploaded file. */
export const mediaLine = (reference: string, { mimeType }: Attachment): string =>
  `[media attached: ${reference}${mimeType && ` (${mimeType})`}]`;

/** The parts of a message that say something, each on lines of its own. */
export const paragraphs = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join("\n");
