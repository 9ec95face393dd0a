import { plainFileName } from "../../../shared/file-name.ts";
import { list, number, type Raw, record, text } from "../../../shared/read.ts";
import type { Card } from "./cards.ts";
import type { Board, Form, TurnNote } from "./fences.ts";
import type { DeviceUse, Step } from "./steps.ts";

/** A file that a Bot's message carries or names. */
export interface Asset {
  name: string;
  image: boolean;
  video?: true;
  /** The gateway's artifact that holds the bytes. */
  artifactId?: string;
  /** In bytes. */
  size?: number;
  /** In pixels; both or neither. */
  width?: number;
  height?: number;
}

export interface PictureSize {
  width: number;
  height: number;
}

/** A question with answers to pick from. */
export interface Ask {
  question: string;
  options: { label: string; description?: string }[];
  /** Several answers may be picked. */
  multi: boolean;
  /** The person may write an answer of their own. */
  allowCustom: boolean;
}

/** The road of a message that the gateway's transcript does not hold yet. */
export interface SendState {
  state: "sending" | "queued" | "failed";
  /** When the state began; infinite once a message that was written offline is accepted. */
  since: number;
  /** When the message was written while the link was down. */
  offlineAt?: number;
  /** How much of its large files the gateway has, up to 1. */
  uploaded?: number;
  error?: string;
}

/** A run that ended without a reply. */
export interface RunFailure {
  raw: string;
  /** The gateway's word for why it gave up on the model. */
  reason?: string;
}

interface Line {
  /** Unique within a chat, and the same from one load to the next. */
  id: string;
  /** When the message was written that the line comes from. */
  at?: number;
}

/** A Bot that a message names. */
export interface Mention {
  id: string;
  name: string;
}

export interface UserLine extends Line {
  role: "user";
  text: string;
  /** Display names. */
  files: string[];
  /** The text that the message answers. */
  quote?: string;
  /** References under which the gateway keeps the files that came with the message. */
  inbound?: string[];
  /** Picture sizes by such a reference. */
  sizes?: Record<string, PictureSize>;
  /** Whom it named, under the names of then. */
  mentions?: Mention[];
  /** The idempotency key that the message was sent with. */
  nonce?: string;
  /** The Bot's emoji. */
  reaction?: string;
  /** In a room: the one member whom it was sent to, until the transcript tells. */
  to?: string;
  /** Absent once the message is delivered. */
  send?: SendState;
}

export interface BotLine extends Line {
  role: "bot";
  text: string;
  /** The names of the assets. */
  files: string[];
  /** Never empty. */
  assets?: Asset[];
  speaker?: string;
  /** The routine whose run wrote it. */
  routine?: string;
  /** The person's emoji. */
  reaction?: string;
}

export interface NoticeLine extends Line {
  role: "notice";
  text: string;
  /** The notice tells of changed skills, which the Bot can take back. */
  undo: boolean;
}

interface StepsLine extends Line {
  role: "steps";
  steps: Step[];
}

export interface CardLine extends Line {
  role: "card";
  card: Card;
  speaker?: string;
  /** The card belongs after the Bot's written answer. */
  attach?: true;
}

/** A background task that the Bot started. */
export interface ThreadLine extends Line {
  role: "thread";
  title: string;
  brief?: string;
  speaker?: string;
  /** The task's session. */
  key?: string;
}

interface AskLine extends Line {
  role: "ask";
  ask: Ask;
  answer?: string;
  speaker?: string;
}

export interface DeviceLine extends Line {
  role: "device";
  use: DeviceUse;
}

interface FormLine extends Line {
  role: "form";
  form: Form;
  answered: boolean;
  speaker?: string;
}

interface SessionsLine extends Line {
  role: "sessions";
  board: Board;
}

interface TurnLine extends Line {
  role: "turn";
  note: TurnNote;
}

/** One entry of a chat as a person reads it; never changed, only replaced. */
export type ChatLine =
  | UserLine
  | BotLine
  | NoticeLine
  | StepsLine
  | CardLine
  | ThreadLine
  | AskLine
  | DeviceLine
  | FormLine
  | SessionsLine
  | TurnLine;

const gap = /[\s\p{DI}\u2800]{3,}/gu;

/** Whoever presses an option agrees to all that stands there: nothing of it is cut off or pushed out of sight. */
export const whole = (value: unknown): string => text(value, Number.POSITIVE_INFINITY).replace(gap, " ");

/** The question that a call's input asks; nothing when a person could not answer it. */
export function askOf(input: Raw): Ask | undefined {
  const question = whole(input.question);
  const options = new Map<string, Ask["options"][number]>();
  for (const entry of list(input.options)) {
    const option = typeof entry === "string" ? { label: entry } : record(entry);
    const label = whole(option.label);
    if (label === "" || options.has(label)) continue;
    const description = whole(option.description);
    options.set(label, description ? { label, description } : { label });
  }
  if (question === "" || options.size < 2 || options.size > 6) return undefined;
  return {
    question,
    options: [...options.values()],
    multi: input.multi === true,
    allowCustom: input.allowCustom !== false,
  };
}

const fileTypes = new Set([
  "image",
  "input_image",
  "image_url",
  "audio",
  "video",
  "file",
  "attachment",
  "input_file",
]);

const videoName = /\.(?:mp4|m4v|mov|webm|ogv)$/i;
const pictureName = /\.(?:png|jpe?g|gif|webp|heic)$/i;

/** The file that a part of a message's content stands for. */
export function assetOf(part: Raw): Asset | undefined {
  const type = part.type;
  if (typeof type !== "string" || !fileTypes.has(type)) return undefined;
  const inner = record(part.attachment);
  const name = plainFileName(
    first(part.title, part.fileName, part.filename, part.alt, inner.label, inner.fileName) ??
      (type === "image" || type === "input_image" ? "图片" : "文件"),
  );
  const kind = [part.mimeType, inner.mimeType].find((value) => typeof value === "string") ?? "";
  const artifactId = first(part.artifactId, inner.artifactId, inner.id);
  const size = [part.sizeBytes, part.size, inner.sizeBytes, inner.size].find(
    (value) => number(value) !== undefined,
  ) as number | undefined;
  const video = type.includes("video") || kind.startsWith("video/") || videoName.test(name);
  return {
    name,
    image: !video && (type.includes("image") || kind.startsWith("image/") || pictureName.test(name)),
    ...(video && { video }),
    ...(artifactId !== undefined && { artifactId }),
    ...(size !== undefined && { size }),
    ...(sizeOf(part) ?? sizeOf(inner)),
  };
}

/** The file that a Bot's text names without carrying it. */
export const namedAsset = (name: string): Asset => ({
  name: plainFileName(name),
  image: pictureName.test(name),
  ...(videoName.test(name) && { video: true }),
});

export function sizeOf(raw: Raw): PictureSize | undefined {
  const width = number(raw.width) ?? 0;
  const height = number(raw.height) ?? 0;
  return width > 0 && height > 0 ? { width, height } : undefined;
}

const first = (...values: unknown[]): string | undefined =>
  values.find((value): value is string => typeof value === "string" && value !== "");

/** What a message says that outlived its window. */
export const unsent = "上次没发出去";

/** Names a line: the same before and after the gateway has given a message its own id, and on the next visit. */
export const keyOfLine = (line: ChatLine): string => (line.role === "user" && line.nonce) || line.id;

/** Tells apart what is named alike, in the order in which it is asked. */
export function toldApart(): (key: string) => string {
  /** With how many have asked by that name: some models give all of their calls the same. */
  const taken = new Map<string, number>();
  return (key) => {
    let own = key;
    let number = taken.get(key) ?? 0;
    while (taken.has(own)) own = `${key} ${++number}`;
    taken.set(own, 1);
    if (own !== key) taken.set(key, number);
    return own;
  };
}

/** Names a line for what is typed into it: some models count their calls anew in each answer. */
export const homeOfLine = (chat: string, { id, at }: ChatLine): string => `${chat} ${id} ${at ?? ""}`;

/** The member of a room who said or showed it. */
export const speakerOf = (line: ChatLine): string | undefined =>
  "speaker" in line ? line.speaker : undefined;

/** The person's own, and not delivered yet. */
export const isUnsent = (line: ChatLine): line is UserLine & { send: SendState } =>
  line.role === "user" && line.send !== undefined;

/** The last message of the person that got through. */
export const lastAsked = (lines: readonly ChatLine[] = []): UserLine | undefined =>
  lines.findLast((line): line is UserLine => line.role === "user" && !line.send);
