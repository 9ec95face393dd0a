import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { newTurn } from "../../src/renderer/app/model/live.ts";
import type { Room } from "../../src/renderer/app/model/rooms.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import type { PageRecord } from "../../src/renderer/app/surroundings/record.ts";
import type { PageStorage } from "../../src/renderer/app/surroundings/surroundings.ts";
import type { PageWindow } from "../../src/renderer/app/surroundings/window.ts";
import type { Host } from "../../src/shared/channels.ts";
import { type Clock, wait } from "../../src/shared/clock.ts";
import { record, string } from "../../src/shared/read.ts";
import { messageOf } from "../../src/shared/scrub.ts";
import type { Turn } from "../model/turn.ts";
import type { State } from "./state.ts";
import type { WaitingFiles } from "./waiting-files.ts";

export interface Surroundings {
  host: Host;
  clock: Clock;
  /** Where the person's marks last. */
  storage: PageStorage;
  /** Where the files that have not arrived last. */
  files: WaitingFiles;
  view: PageWindow;
  random(): number;
  uuid(): string;
}

/** What the store's concerns share. */
export interface Core extends Surroundings, PageRecord<State> {
  /** Room id to room, from the last listing. */
  readonly rooms: Map<string, Room>;
  /** Run id to session key, for events that name only a run. */
  readonly runs: Map<string, string>;
  readonly work: {
    /** Another one for each gateway: what was begun with the one before must not go on with the next. */
    gateway: symbol;
    /** Bots that the person deletes on this device: nobody has to tell them. */
    readonly removed: Set<string>;
  };
}

export const isLinked = ({ snapshot }: Core): boolean => snapshot().link.phase === "ready";

const pauses = [1000, 3000, 9000];

/** Asks again after a failure: a gateway may be in trouble for a moment. */
export async function patiently<T>(core: Core, ask: () => Promise<T | undefined>): Promise<T | undefined> {
  for (const pause of pauses) {
    const answer = await ask();
    if (answer !== undefined || !isLinked(core)) return answer;
    await wait(core.clock, pause);
  }
  return ask();
}

/** There was no link from the beginning: the gateway can't have the message. */
export class NotSent extends Error {}

/** While the link is away, whatever asks the gateway first asks for the link. */
async function reach(core: Core): Promise<void> {
  const { gateway } = core.work;
  if (!isLinked(core)) await core.host.reconnect();
  if (core.work.gateway !== gateway) throw new Error("已经换了云电脑，没有发出去");
  if (!isLinked(core)) throw new Error("还没连上云电脑");
}

export const isBusy = (core: Core, chat: string): boolean => core.snapshot().live[keyOf(chat)] !== undefined;

export const fault = (core: Core, chat: string, text: string): void =>
  core.patch(({ faults }) => ({ faults: { ...faults, [chat]: text } }));

/** Whether the person has that chat before them. */
export function looksAt({ snapshot, view }: Core, chat: string): boolean {
  const { selection, covered } = snapshot();
  return selection === chat && !covered && view.focused();
}

/** Has the list tell why a reply did not come about; an empty text takes that away. */
export function tellUnanswered(core: Core, chat: string, why = ""): void {
  const { [chat]: before = "", ...others } = core.snapshot().unanswered;
  if (why !== before) core.patch({ unanswered: why ? { ...others, [chat]: why } : others });
}

/** Puts a turn in the place of the chat's, or takes that away. */
export function setTurn(core: Core, chat: string, turn?: Turn, words = false): void {
  const key = keyOf(chat);
  core.patch(({ live }) => {
    const { [key]: before, ...others } = live;
    return turn ? { live: { ...live, [key]: turn } } : before ? { live: others } : {};
  }, words);
}

export const freshTurn = (core: Core, chat: string, speaker?: string): Turn => ({
  ...newTurn(keyOf(chat), core.clock.now()),
  ...(speaker !== undefined && { speaker }),
});

interface Letter {
  sessionKey: string;
  agentId: string;
  message: string;
  idempotencyKey: string;
}

/** Waits for the link before anything is sent. */
export const setOut = (core: Core): Promise<void> =>
  reach(core).catch((error: unknown) => {
    throw new NotSent(messageOf(error));
  });

/** Hands the gateway a message of that chat, whose turn then follows the run that it began. */
export async function post(
  core: Core,
  chat: string,
  letter: Letter,
  files: readonly Attachment[] = [],
): Promise<void> {
  const attachments = files.map(({ type, mimeType, name, content, origin, size }) => ({
    type,
    mimeType,
    fileName: name,
    content,
    origin,
    sizeBytes: size,
  }));
  const send = () => core.host.call("chat.send", { ...letter, ...(files.length > 0 && { attachments }) });
  await setOut(core);
  const answer = await send().catch(async (error: unknown) => {
    if (isLinked(core)) throw error;
    // Nobody knows whether it has arrived; under the same key it arrives only once.
    await reach(core);
    return send();
  });
  const runId = string(record(answer).runId) || letter.idempotencyKey;
  core.runs.set(runId, letter.sessionKey);
  const turn = core.snapshot().live[keyOf(chat)];
  if (turn) setTurn(core, chat, { ...turn, runId });
}
