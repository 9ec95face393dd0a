/*
 * Reads a single raw transcript message into one MessageReading, without looking at its
 * neighbours. Messages of routines and of the platform are sorted out first; the rest go by role
 * to the reader for people, Bots, delivery mirrors or tool results. A Bot's text is taken apart in
 * steps, blocks before file names, and its tool calls become steps, lines or weather requests.
 * Whatever needs other messages, such as joining a result to its call or a reaction to its line,
 * is left to the caller, which gets the ids for it.
 */
import { plainFileName } from "../../../shared/file-name.ts";
import { cut, isRecord, list, moment, type Raw, record, records, worded } from "../../../shared/read.ts";
import { quotation } from "../../../shared/visible.ts";
import { args, isReactCall, unwrap } from "./calls.ts";
import { type Card, cardOf, mcpCardOf, vaultCardOf, vaultCardTools } from "./cards.ts";
import { extractForm, extractSessions, extractTurn } from "./fences.ts";
import {
  type Asset,
  askOf,
  assetOf,
  type BotLine,
  type ChatLine,
  type NoticeLine,
  namedAsset,
  type PictureSize,
  sizeOf,
  type UserLine,
} from "./lines.ts";
import { listingOf } from "./listings.ts";
import { isEmoji } from "./reactions.ts";
import { deviceCallOf, makeStep, note, type Step } from "./steps.ts";
import { cleanUser, hasBlock, mediaNames, pass, reactionIn, textOf, writtenBy } from "./text.ts";

/** A tool call of a Bot's message. Its id is empty when the message names none. */
export type Call =
  | { kind: "step"; id: string; step: Step }
  | { kind: "line"; id: string; line: ChatLine }
  | { kind: "weather"; id: string; at?: number; speaker?: string };

/** What one message of a transcript says, whatever stands around it. */
export type MessageReading =
  | { kind: "hidden" }
  | { kind: "reaction"; line: string; emoji: string }
  | { kind: "user"; line: UserLine }
  | { kind: "routine"; line: NoticeLine }
  | { kind: "skills"; line: NoticeLine }
  | { kind: "delivered"; line: BotLine }
  | { kind: "result"; call: string; failed: boolean; note?: string; message: Raw; assets: Asset[] }
  | {
      kind: "bot";
      id: string;
      /** The blocks that the text held, in the order they are shown. */
      blocks: ChatLine[];
      calls: Call[];
      /** The Bot's emoji for the message that it answers. */
      reaction: string;
      /**
       * Missing when neither words nor assets remain; blocks, calls and the reaction can still be
       * there.
       */
      line?: BotLine;
    };

/**
 * One object shared by all hidden readings, so it must not be changed.
 */
const hidden: MessageReading = { kind: "hidden" };

/** The id that a message has of its own. */
export function ownId(message: unknown): string | undefined {
  const raw = record(message);
  // An empty id counts as none, hence || and not ??: the gateway's id is tried next.
  return textIn(raw.id) || textIn(gatewayRecord(raw).id) || undefined;
}

const gatewayRecord = (message: Raw): Raw => record(message.__vezuzido);

/** What came with a person's message and is kept by the gateway. */
export const mediaOf = (message: unknown): Raw[] => records(gatewayRecord(record(message)).media);

/**
 * Made for spreading: without a readable timestamp the key `at` is absent, not undefined.
 */
function timeOf({ timestamp }: Raw): { at?: number } {
  const at = moment(timestamp);
  return at === undefined ? {} : { at };
}

/** When a message was written, and by which Bot where the transcript names one. */
interface Origin {
  at?: number;
  speaker?: string;
}

function originOf(message: Raw): Origin {
  const origin: Origin = timeOf(message);
  if (typeof message.speaker === "string") origin.speaker = message.speaker;
  return origin;
}

/** `now` tells which tickets are still to come. */
export function readMessage(raw: unknown, id: string, now: number): MessageReading {
  const message = record(raw);
  // This goes before the role, because a routine's messages may carry the role of a person or a
  // Bot and would otherwise be shown as their words.
  const platform = platformReading(message, id);
  if (platform) return platform;
  switch (message.role) {
    case "user":
      return userReading(message, id);
    case "assistant":
      return isRecord(message.vezuzidoDeliveryMirror) || message.model === "delivery-mirror"
        ? mirrorReading(message, id)
        : botReading(message, id, now);
    case "tool":
    case "toolResult":
      return resultReading(message);
    default:
      return hidden;
  }
}

function resultReading(message: Raw): MessageReading {
  const call = message.toolCallId;
  // Without the id of its call a result could not be put anywhere, so it is not shown.
  if (typeof call !== "string") return hidden;
  const reason = note(textOf(message));
  const failed = message.isError === true;
  return {
    kind: "result",
    call,
    failed,
    message,
    assets: carried(message),
    ...(reason !== undefined && { note: reason }),
  };
}

const failedRoutine = /^Automation "([^"\n]+)" failed/;
/**
 * From "[cron:a1 Morning news]" this takes "Morning news". The name may span lines, and it runs to
 * the bracket that ends the text.
 */
const routinePrefix = /^\[cron:\S+\s+(.*)\]$/s;

/** What a routine's run left, and what the platform told the Bot; nothing for any other message. */
function platformReading(message: Raw, id: string): MessageReading | undefined {
  // Either of two marks makes a message automated: a record of its own or the model's name.
  // Provenance is read from the message first and from the gateway's record only when the message
  // has none.
  const automated = isRecord(message.vezuzidoAutomation) || message.model === "automation-result";
  const provenance = isRecord(message.provenance)
    ? message.provenance
    : record(gatewayRecord(message).provenance);
  const internal = provenance.kind === "internal_system";
  // Undefined hands the message on to the reader for its role, while `hidden` ends the reading
  // here. The two must not be swapped.
  if (!automated && !internal) return undefined;
  const notice = (text: string): MessageReading => ({
    kind: "routine",
    line: { id, role: "notice", text, undo: false, ...timeOf(message) },
  });
  if (internal && !automated && provenance.sourceTool !== "cron") return hidden;
  // Failure is looked for before the remaining checks, so it is reported for automated messages as
  // well as for internal ones from cron, whatever their role.
  const failed = failedRoutine.exec(textOf(message))?.[1];
  if (failed) return notice(`例行${quotation(failed)}没跑成功，详情在例行的运行记录里`);
  // An automated message that did not fail is the routine's actual output. It goes on to be read
  // by role, and botReading then adds the job's id to its line.
  if (!internal) return undefined;
  if (provenance.sourceTool !== "cron" || message.role !== "assistant") return hidden;
  const name = routinePrefix.exec(worded(provenance.sourcePromptPrefix))?.[1]?.trim();
  return notice(name ? `例行${quotation(name)}开始运行` : "例行开始运行");
}

const forBot = /^\s*\[halvex-(?:kickoff|event)\]/;

/** The end of a first-run guide, whereupon the Bot speaks first. */
export const isKickoff = (message: unknown): boolean => /^\s*\[halvex-kickoff\]/.test(textOf(message));
const handedOver = /^\[group-handoff: [^\]]*\]$/m;
const reactionRecord = /^\[reaction: (\S+) id=([^\s\]]+)/m;

function userReading(message: Raw, id: string): MessageReading {
  const written = textOf(message);
  // The three patterns below all need a bracket, so text without one skips them. A hand-over or
  // reaction record may stand on any line; the marks for the Bot count only at the start.
  if (written.includes("[")) {
    if (forBot.test(written) || handedOver.test(written)) return hidden;
    const [, emoji, line] = reactionRecord.exec(written) ?? [];
    // A record with something other than an emoji falls through and is read as ordinary text.
    if (emoji && isEmoji(emoji) && line) return { kind: "reaction", line, emoji };
  }
  const { text, files, quote, mentions } = cleanUser(written);
  const pictures = list(message.content).filter((part) => isRecord(part) && part.type === "image");
  const inner = gatewayRecord(message);
  const media = mediaOf(message);
  // Media lend their names only when neither the text nor the content brought a file or picture,
  // since the same attachment could otherwise be listed twice.
  const named = files.length + pictures.length > 0 ? [] : media.map(mediaName);
  const shown = [...files, ...pictures.map(() => "图片"), ...named];
  const empty = text === "" && shown.length === 0;
  // A message that is only a quote is kept here, and its quote becomes the text below.
  if (empty && quote === undefined) return hidden;
  const line: UserLine = { id, role: "user", text, files: shown, ...timeOf(message) };
  // Where nothing follows it, the person typed what looks like a quote.
  if (empty) line.text = `[回复：${quote}]`;
  else if (quote !== undefined) line.quote = quote;
  if (mentions) line.mentions = mentions;
  // A key such as "k1:user" gives the nonce "k1". The message's own key goes before the gateway's.
  const nonce = (textIn(message.idempotencyKey) ?? textIn(inner.idempotencyKey))?.replace(/:user$/, "");
  if (nonce) line.nonce = nonce;
  // Media without an address are left out of both `inbound` and `sizes`, so `inbound` can be
  // shorter than `files` and must not be matched to it by position.
  const kept = media.filter((item) => typeof item.url === "string") as (Raw & { url: string })[];
  if (kept.length > 0) line.inbound = kept.map(({ url }) => url);
  const sizes = kept.flatMap((item): [string, PictureSize][] => {
    const size = sizeOf(item);
    return size ? [[item.url, size]] : [];
  });
  if (sizes.length > 0) line.sizes = Object.fromEntries(sizes);
  return { kind: "user", line };
}

const textIn = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);

function mediaName({ fileName, kind, contentType }: Raw): string {
  if (typeof fileName === "string" && fileName !== "") return plainFileName(fileName);
  return kind === "image" || textIn(contentType)?.startsWith("image/") ? "图片" : "附件";
}

const deeds: Record<string, string> = {
  created: "记下了新技能",
  updated: "改了技能",
  archived: "收起了技能",
  deleted: "删掉了技能",
  restored: "放回了技能",
};

/** A copy of what the gateway delivered for the Bot. */
function mirrorReading(message: Raw, id: string): MessageReading {
  // A mirror with a record of its own is either a notice of changed skills or hidden; it never
  // reaches the check of keys below.
  if (isRecord(message.vezuzidoDeliveryMirror)) {
    const { kind, type, data } = message.vezuzidoDeliveryMirror;
    if (kind !== "plugin-notice" || type !== "skills-changed") return hidden;
    const text = records(record(data).skills)
      .filter(({ name }) => typeof name === "string" && name !== "")
      .map(({ name, action }) => `${deedOf(action)}${quotation(String(name))}`)
      .join("；");
    const line: NoticeLine = {
      id,
      role: "notice",
      text: text || "技能有改动",
      undo: true,
      ...timeOf(message),
    };
    return { kind: "skills", line };
  }
  const key = textIn(message.idempotencyKey) ?? textIn(gatewayRecord(message).idempotencyKey) ?? "";
  // Only keys of the message tool or of generated media mark a delivery to show; any other mirror
  // is hidden.
  if (!key.includes(":message-tool:") && !key.includes(":generated-media-")) return hidden;
  const line = botLine(id, writtenBy(textOf(message)), carried(message), originOf(message));
  return line ? { kind: "delivered", line } : hidden;
}

/**
 * Only own keys count: an action called "constructor" would otherwise find an inherited member
 * instead of a text.
 */
const deedOf = (action: unknown): string =>
  typeof action === "string" && Object.hasOwn(deeds, action) ? deeds[action]! : "动了技能";

/**
 * Parts that are no asset yield an empty list, which flatMap drops. The array is new each time, so
 * botReading may add to it.
 */
const carried = ({ content }: Raw): Asset[] =>
  list(content).flatMap((part) => (isRecord(part) && assetOf(part)) || []);

/**
 * No line comes from empty text without assets. With assets, an empty text is kept, as the files
 * alone are worth showing.
 */
function botLine(id: string, text: string, assets: Asset[], origin: Origin): BotLine | undefined {
  if (assets.length === 0) return text === "" ? undefined : { id, role: "bot", text, files: [], ...origin };
  return { id, role: "bot", text, files: assets.map(({ name }) => name), assets, ...origin };
}

/** The Bot's emoji for the person's message, over which it could lay words. */
function emojiIn(text: string): string {
  const reaction = reactionIn(text);
  if (reaction === "") return "";
  const emoji =
    /\p{Extended_Pictographic}|\p{RI}/u.test(reaction) && !/[\p{L}\p{N}\p{P}\p{Z}]/u.test(reaction);
  return emoji ? cut(reaction, 8) : "";
}

function botReading(message: Raw, id: string, now: number): MessageReading {
  const origin = originOf(message);
  const blocks: ChatLine[] = [];
  let text = textOf(message);
  if (hasBlock(text)) {
    // Each extractor works on what the one before it left, so the order of the calls matters to
    // the text. The order of the pushes is another one: turn, board, form. The suffixes keep the
    // ids of blocks from one message apart.
    const { text: afterForm, form } = extractForm(text);
    const { text: afterBoard, board } = extractSessions(afterForm);
    const { text: afterNote, note: turn } = extractTurn(afterBoard);
    const at = timeOf(message);
    if (turn) blocks.push({ id: `${id}-turn`, role: "turn", note: turn, ...at });
    if (board) blocks.push({ id: `${id}-sessions`, role: "sessions", board, ...at });
    if (form) blocks.push({ id: `${id}-form`, role: "form", form, answered: false, ...at });
    text = afterNote;
  }
  const assets = carried(message);
  // Files named in the text join those carried in the content, unless one of that name is already
  // there. This must precede the line, which strips the names of all assets from the words.
  for (const name of mediaNames(text)) {
    if (!assets.some((asset) => asset.name === name)) assets.push(namedAsset(name));
  }
  const line = botLine(id, withoutNames(writtenBy(text), assets), assets, origin);
  const { kind, jobId } = record(message.vezuzidoAutomation);
  if (line && kind === "cron" && typeof jobId === "string") line.routine = jobId;
  // Calls that callOf answers with undefined leave no trace in the list; the others keep the order
  // of the content.
  const calls = list(message.content).flatMap((part) =>
    isRecord(part) && isCall(part) ? (callOf(part, origin, now) ?? []) : [],
  );
  return { kind: "bot", id, blocks, calls, reaction: emojiIn(text), ...(line && { line }) };
}

/** A Bot often writes the name of a file below its words: the file stands there anyway. */
function withoutNames(text: string, assets: Asset[]): string {
  // A Bot that only passes has said nothing, so without assets there will be no line.
  if (text === pass) return "";
  if (assets.length === 0) return text;
  const names = new Set(assets.map(({ name }) => name));
  return text
    .split("\n")
    .filter((line) => !names.has(line.trim()))
    .join("\n")
    .trim();
}

const callTypes = new Set(["toolcall", "tool_call", "tooluse", "tool_use"]);

/**
 * Compared in lower case, so "toolCall" and "tool_use" both count.
 */
const isCall = ({ type }: Raw): boolean => typeof type === "string" && callTypes.has(type.toLowerCase());

/**
 * Undefined means that the input makes no line; callOf then shows nothing for the call.
 */
type Maker = (input: Raw, id: string, origin: Origin, now: number) => ChatLine | undefined;

const cardMaker =
  (make: (input: Raw, now: number) => Card | undefined): Maker =>
  (input, id, origin, now) => {
    const card = make(input, now);
    return card && { id, role: "card", card, ...origin };
  };

/** Tools whose calls show as lines of their own. */
const makers = new Map<string, Maker>([
  ["ui__card", cardMaker(cardOf)],
  ["ui__connect_mcp", cardMaker(mcpCardOf)],
  ...Array.from(vaultCardTools, (tool): [string, Maker] => [
    tool,
    cardMaker((input) => vaultCardOf(tool, input)),
  ]),
  [
    "ui__listing",
    cardMaker((input) => {
      const listing = listingOf(input);
      return listing && { kind: "listing", listing };
    }),
  ],
  [
    "ui__ask",
    (input, id) => {
      const ask = askOf(input);
      return ask && { id, role: "ask", ask };
    },
  ],
  [
    "sessions_spawn",
    ({ label, task }, id, origin) => ({
      id,
      role: "thread",
      title: worded(label).trim() || "异步任务",
      ...(typeof task === "string" && { brief: cut(task, 300) }),
      ...origin,
    }),
  ],
]);

function callOf(part: Raw, origin: Origin, now: number): Call | undefined {
  const id = worded(part.id);
  // Everything below goes by the unwrapped name and input, so a call inside a wrapper is treated
  // like a direct one.
  const { name, input } = unwrap(worded(part.name), args(part.arguments));
  if (name === "ui__status" || isReactCall(name, input)) return undefined;
  if (name === "ui__weather") return { kind: "weather", id, ...origin };
  const make = makers.get(name);
  // A spawn with `collect` set to true gets no thread line and goes on to the device and step
  // checks.
  if (make && !(name === "sessions_spawn" && input.collect === true)) {
    const line = make(input, id, origin, now);
    // Once a maker is chosen there is no way back to a step: input it rejects drops the whole
    // call.
    return line && { kind: "line", id, line };
  }
  const use = deviceCallOf(name, input);
  // Any tool that is not known above ends up here as a plain step, so no maker is needed for a new
  // one to appear.
  if (!use) return { kind: "step", id, step: makeStep(id, name, input) };
  // The device line takes over the time but not the speaker, so the origin is not spread here.
  const { at } = origin;
  return { kind: "line", id, line: { id, role: "device", use, ...(at !== undefined && { at }) } };
}
