import { jsonRecord } from "../../../shared/read.ts";
import { answerPlaced, resultText } from "./calls.ts";
import type { Asset, BotLine, CardLine, ChatLine, DeviceLine, UserLine } from "./lines.ts";
import { listingOf, weatherFromResult } from "./listings.ts";
import type { Call, MessageReading } from "./message-reading.ts";
import { equal } from "./same.ts";
import { type DeviceUse, outcomeOf, type Step } from "./steps.ts";
import { textOf } from "./text.ts";

/** A place in the chat. Its line may still change, or go. */
interface Slot {
  line?: ChatLine;
  turn: Turn;
}

/** One of the person's messages and what follows it. */
interface Turn {
  index: number;
  places: Slot[];
  /** Where its lines begin among the settled ones. */
  start: number;
}

type WeatherCall = Extract<Call, { kind: "weather" }>;

/** Where a tool's result belongs. */
type Called = { place: Slot } | { steps: Step[]; index: number } | WeatherCall;

/** A chat as it grows, message by message. */
interface Chat {
  turns: Turn[];
  /** The lines of the first turns as shown, and of how many: up to the first that changed since. */
  settled: ChatLine[];
  settledTurns: number;
  /** The latest place of each line id, and how often an id came again. */
  places: Map<string, Slot>;
  repeats: Map<string, number>;
  /** The tool steps of this stretch of the chat, shown together where the stretch began. */
  steps: Step[];
  stepsPlace: Slot;
  stepsId?: string;
  /** The line that began the stretch. */
  key: string;
  /** By call id; of a repeated id the latest call. */
  calls: Map<string, Called>;
  /** The person's emoji by line id. */
  reactions: Map<string, string>;
  /** Questions and forms that no later message answers. */
  questions: Slot[];
  /** By command and device: the uses that have not succeeded. */
  uses: Map<string, Set<Slot>>;
  /** The person's last message. */
  asked?: Slot;
  /** The last line that somebody wrote. */
  said?: ChatLine;
  /** By name: the artifact that a tool handed over last. */
  files: Map<string, string>;
  /** A shipment has a card. */
  shipped: boolean;
}

export function newChat(botId: string): Chat {
  const turn: Turn = { index: 0, places: [], start: 0 };
  const stepsPlace: Slot = { turn };
  turn.places.push(stepsPlace);
  return {
    turns: [turn],
    settled: [],
    settledTurns: 0,
    places: new Map(),
    repeats: new Map(),
    steps: [],
    stepsPlace,
    key: `${botId}-head`,
    calls: new Map(),
    reactions: new Map(),
    questions: [],
    uses: new Map(),
    files: new Map(),
    shipped: false,
  };
}

function put(chat: Chat, place: Slot, line: ChatLine | undefined): void {
  place.line = line;
  const { index, start } = place.turn;
  if (index >= chat.settledTurns) return;
  chat.settledTurns = index;
  chat.settled.length = start;
}

/** An id that no line before has. */
function freeId(chat: Chat, id: string): string {
  if (!chat.places.has(id)) return id;
  const count = (chat.repeats.get(id) ?? 1) + 1;
  chat.repeats.set(id, count);
  return freeId(chat, `${id}~${count}`);
}

function append(chat: Chat, line: ChatLine): Slot {
  const turn = chat.turns.at(-1)!;
  const id = freeId(chat, line.id);
  const place: Slot = { line: id === line.id ? line : { ...line, id }, turn };
  turn.places.push(place);
  chat.places.set(id, place);
  return place;
}

function writeSteps(chat: Chat): void {
  if (chat.steps.length === 0 || chat.stepsPlace.line) return;
  chat.stepsId ??= freeId(chat, `${chat.key}-steps`);
  put(chat, chat.stepsPlace, { id: chat.stepsId, role: "steps", steps: [...chat.steps] });
  chat.places.set(chat.stepsId, chat.stepsPlace);
}

function closeSteps(chat: Chat): void {
  writeSteps(chat);
  chat.steps = [];
  chat.stepsId = undefined;
}

/** From here on, tool steps show behind the last line, those of an open stretch too. */
function moveSteps(chat: Chat): void {
  if (chat.steps.length > 0) put(chat, chat.stepsPlace, undefined);
  const turn = chat.turns.at(-1)!;
  chat.stepsPlace = { turn };
  turn.places.push(chat.stepsPlace);
}

/** Adds a message at the end of the chat. */
export function take(chat: Chat, reading: MessageReading): void {
  switch (reading.kind) {
    case "reaction":
      react(chat, reading.line, reading.emoji);
      break;
    case "user":
      takePerson(chat, reading.line);
      break;
    case "routine":
      closeSteps(chat);
      chat.said = undefined;
      chat.key = append(chat, reading.line).line!.id;
      moveSteps(chat);
      break;
    case "skills":
      append(chat, reading.line);
      break;
    case "delivered":
      takeDelivered(chat, reading.line);
      break;
    case "bot":
      takeBot(chat, reading);
      break;
    case "result":
      takeResult(chat, reading);
  }
}

function react(chat: Chat, id: string, reaction: string): void {
  chat.reactions.set(id, reaction);
  const place = chat.places.get(id);
  if (place?.line?.role === "bot") put(chat, place, { ...place.line, reaction });
}

function takePerson(chat: Chat, line: UserLine): void {
  closeSteps(chat);
  chat.turns.push({ index: chat.turns.length, places: [], start: 0 });
  const place = append(chat, line);
  for (const question of chat.questions) answer(chat, question, line.text);
  chat.questions = [];
  chat.asked = place;
  chat.said = line;
  chat.key = place.line!.id;
  moveSteps(chat);
}

function answer(chat: Chat, question: Slot, text: string): void {
  if (question.line?.role === "ask") put(chat, question, { ...question.line, answer: text });
  if (question.line?.role === "form") put(chat, question, { ...question.line, answered: true });
}

/** A file that the Bot sent along, often with words that stand there already. */
function takeDelivered(chat: Chat, line: BotLine): void {
  const { places } = chat.turns.at(-1)!;
  const last = places.findLast((place) => place.line && place !== chat.stepsPlace)?.line;
  const repeated = isCopy(last, line);
  if (repeated && !line.assets) return;
  say(chat, repeated ? { ...line, text: "" } : line);
  moveSteps(chat);
}

/** Copies of what a Bot said stand less than this apart; later the same words are said anew. */
const copied = 600_000;

const isCopy = (one: ChatLine | undefined, other?: ChatLine): boolean =>
  one?.role === "bot" &&
  other?.role === "bot" &&
  one.text === other.text &&
  Math.abs((one.at ?? 0) - (other.at ?? 0)) < copied;

/** A text names a file without saying which of several: it means the one that was just made. */
function withArtifacts({ files }: Chat, line: BotLine): BotLine {
  const isKnown = ({ artifactId, name }: Asset) => !artifactId && files.has(name);
  if (!line.assets?.some(isKnown)) return line;
  const assets = line.assets.map((asset) =>
    isKnown(asset) ? { ...asset, artifactId: files.get(asset.name) } : asset,
  );
  return { ...line, assets };
}

function say(chat: Chat, said: BotLine): void {
  const line = withArtifacts(chat, said);
  const reaction = chat.reactions.get(line.id);
  append(chat, reaction === undefined ? line : { ...line, reaction });
  chat.said = line;
}

function takeBot(
  chat: Chat,
  { id, blocks, calls, reaction, line }: Extract<MessageReading, { kind: "bot" }>,
): void {
  const batch: { line: ChatLine; call?: string }[] = blocks.map((block) => ({ line: block }));
  for (const call of calls) {
    const callId = call.id || `${id}-${chat.steps.length}`;
    if (call.kind === "line") {
      batch.push({ line: call.id ? call.line : { ...call.line, id: callId }, call: callId });
    } else if (call.kind === "weather") {
      chat.calls.set(callId, call);
    } else {
      chat.calls.set(callId, { steps: chat.steps, index: chat.steps.length });
      chat.steps.push(call.id ? call.step : { ...call.step, id: callId });
      put(chat, chat.stepsPlace, undefined);
    }
  }

  if (reaction && chat.asked?.line?.role === "user") put(chat, chat.asked, { ...chat.asked.line, reaction });

  const repeated = isCopy(chat.said, line);
  if (line && (line.files.length > 0 || !repeated)) say(chat, line);

  if (batch.length === 0) return;
  closeSteps(chat);
  for (const { line: made, call } of batch) {
    const place = append(chat, made);
    if (call) chat.calls.set(call, { place });
    if (made.role === "card" && made.card.kind === "shipment") chat.shipped = true;
    if (made.role === "ask" || made.role === "form") chat.questions.push(place);
    if (made.role === "device") usesLike(chat, made).add(place);
  }
  moveSteps(chat);
}

function usesLike(chat: Chat, { use: { command, node } }: DeviceLine): Set<Slot> {
  const key = `${command}\n${node}`;
  const known = chat.uses.get(key);
  if (known) return known;
  const uses = new Set<Slot>();
  chat.uses.set(key, uses);
  return uses;
}

type Result = Extract<MessageReading, { kind: "result" }>;

function takeResult(chat: Chat, result: Result): void {
  for (const { name, artifactId } of result.assets) if (artifactId) chat.files.set(name, artifactId);
  const called = chat.calls.get(result.call);
  if (!called) return;
  if ("steps" in called) finishStep(chat, called.steps, called.index, result);
  else if ("kind" in called) showWeather(chat, called, result);
  else if (called.place.line) finishLine(chat, called.place, called.place.line, result);
}

function finishLine(chat: Chat, place: Slot, line: ChatLine, result: Result): void {
  if (line.role === "device") finishUse(chat, place, line, result);
  else if (line.role === "card") finishCard(chat, place, line, result);
  else if (line.role === "thread") {
    const key = threadKey.exec(resultText(result.message))?.[0];
    if (key || result.failed) put(chat, place, key ? { ...line, key } : undefined);
  } else if (result.failed) put(chat, place, undefined);
}

const threadKey = /agent:[\w-]+:(?:dashboard|subagent):[\dA-Fa-f-]{36}/;

function finishStep(chat: Chat, steps: Step[], index: number, { failed, note }: Result): void {
  const step = steps[index]!;
  if (steps !== chat.steps || (step.failed === failed && step.note === note)) return;
  steps[index] = { ...step, failed, ...(note !== undefined && { note }) };
  put(chat, chat.stepsPlace, undefined);
}

function showWeather(chat: Chat, { at, speaker }: WeatherCall, { call, failed, message }: Result): void {
  const text = resultText(message);
  const weather = failed ? undefined : weatherFromResult(text);
  chat.calls.delete(call);
  if (!weather) return;
  closeSteps(chat);
  append(chat, {
    id: call,
    role: "card",
    card: { kind: "weather", weather },
    ...(at !== undefined && { at }),
    ...(speaker !== undefined && { speaker }),
    ...(answerPlaced(text) && { attach: true }),
  });
  moveSteps(chat);
}

function finishCard(chat: Chat, place: Slot, line: CardLine, { failed, message }: Result): void {
  if (failed) {
    if (line.card.kind !== "listing") put(chat, place, undefined);
    return;
  }
  const text = resultText(message);
  const listing = line.card.kind === "listing" ? listingOf(jsonRecord(text)?.listing) : undefined;
  const attach = answerPlaced(text);
  if (!listing && !attach) return;
  put(chat, place, {
    ...line,
    ...(listing && { card: { kind: "listing", listing } }),
    ...(attach && { attach }),
  });
}

const failure = /^\s*\{?\s*"?(?:ok"?\s*:\s*false|error)/i;
const nothingGranted = /"granted"\s*:\s*\[\s*\]/;

function finishUse(chat: Chat, place: Slot, line: DeviceLine, { failed, message }: Result): void {
  const text = textOf(message);
  let use: DeviceUse = { ...line.use, ...outcomeOf(text, failed || failure.test(text)) };
  if (use.state === "ok" && use.command === "screen.access" && nothingGranted.test(text)) {
    use = { ...use, state: "denied" };
  }
  put(chat, place, { ...line, use });
  if (use.state !== "ok") return;
  const uses = usesLike(chat, line);
  uses.delete(place);
  for (const other of uses) {
    if (other.line?.role !== "device" || other.line.use.state !== "failed") continue;
    put(chat, other, undefined);
    uses.delete(other);
    return;
  }
}

/** Lines that said the same before keep their identity. */
export function keepLines(chat: Chat, before: readonly ChatLine[]): void {
  writeSteps(chat);
  for (const line of before) {
    const place = chat.places.get(line.id);
    if (place?.line && place.line !== line && equal(place.line, line)) put(chat, place, line);
  }
}

/** The chat as shown. While a run is `open`, the live turn shows its steps, and its cards wait for the answer. */
export function linesOf(chat: Chat, open: boolean): ChatLine[] {
  writeSteps(chat);
  const { turns, settled } = chat;
  const last = turns.at(-1)!;
  for (const turn of turns.slice(chat.settledTurns, -1)) {
    turn.start = settled.length;
    for (const line of linesIn(turn)) settled.push(line);
  }
  chat.settledTurns = last.index;
  last.start = settled.length;
  const lines = settled.concat(linesIn(last, open ? chat.stepsPlace : undefined));
  return chat.shipped ? latestShipments(lines) : lines;
}

/** A turn's lines: cards that belong to the answer stand behind it, and no text stands twice. */
function linesIn({ places }: Turn, liveSteps?: Slot): ChatLine[] {
  const lines: ChatLine[] = [];
  const several = places.filter(({ line }) => line?.role === "bot").length > 1;
  const told = new Map<string, number>();
  let held: CardLine[] = [];
  for (const place of places) {
    const { line } = place;
    if (!line || place === liveSteps) continue;
    if (line.role === "card" && line.attach) {
      held.push(line);
      continue;
    }
    if (line.role !== "bot") {
      if (line.role === "notice") told.clear();
      lines.push(line);
      continue;
    }
    const words = several && line.files.length === 0 ? wordsOf(line) : "";
    const before = told.get(words) ?? Number.NEGATIVE_INFINITY;
    const at = line.at ?? 0;
    if (words.length < 8 || at - before >= copied) lines.push(line);
    told.set(words, at);
    if (held.length === 0 || line.text === "") continue;
    lines.push(...held.filter(({ speaker }) => speaker === line.speaker));
    held = held.filter(({ speaker }) => speaker !== line.speaker);
  }
  return liveSteps ? lines : lines.concat(held);
}

const wordsOf = ({ speaker = "", text }: BotLine): string => `${speaker}|${text.replace(/\s+/g, "")}`;

/** Of the cards for one shipment the last stays. */
function latestShipments(lines: ChatLine[]): ChatLine[] {
  const latest = new Map<string, ChatLine>();
  const older = new Set<ChatLine>();
  for (const line of lines) {
    if (line.role !== "card" || line.card.kind !== "shipment" || line.card.order === "") continue;
    const key = `${line.card.title}|${line.card.order.replace(/^#/, "")}`.toLowerCase();
    const before = latest.get(key);
    if (before) older.add(before);
    latest.set(key, line);
  }
  return older.size > 0 ? lines.filter((line) => !older.has(line)) : lines;
}
