import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { keyOf } from "../../src/renderer/app/model/keys.ts";
import { newTurn } from "../../src/renderer/app/model/live.ts";
import type { Room } from "../../src/renderer/app/model/rooms.ts";
import type { PageStorage } from "../../src/renderer/app/page/page.ts";
import type { PageRecord } from "../../src/renderer/app/page/record.ts";
import type { View } from "../../src/renderer/app/page/view.ts";
import type { Host } from "../../src/shared/channels.ts";
import type { Clock } from "../../src/shared/clock.ts";
import { record } from "../../src/shared/read.ts";
import type { Turn } from "../model/turn.ts";
import type { State } from "./state.ts";

export interface Surroundings {
  host: Host;
  clock: Clock;
  /** Where the person's marks last. */
  storage: PageStorage;
  view: View;
  random(): number;
  uuid(): string;
}

/** What the store's concerns share. */
export interface Core extends Surroundings, PageRecord<State> {
  /** Room id to room, from the last listing. */
  readonly rooms: Map<string, Room>;
  /** Run id to session key, for events that name only a run. */
  readonly runs: Map<string, string>;
}

/** While the link is away, whatever asks the gateway first asks for the link. */
export async function reach({ host, snapshot }: Core): Promise<void> {
  if (snapshot().link.phase !== "ready") await host.reconnect();
}

export const isBusy = (core: Core, chat: string): boolean => core.snapshot().live[keyOf(chat)] !== undefined;

export const fault = (core: Core, chat: string, text: string): void =>
  core.patch(({ faults }) => ({ faults: { ...faults, [chat]: text } }));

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

export interface Letter {
  sessionKey: string;
  agentId: string;
  message: string;
  idempotencyKey: string;
}

/** Hands the gateway a message, and remembers the run that it began. */
export async function post(core: Core, letter: Letter, files: readonly Attachment[] = []): Promise<string> {
  const attachments = files.map(({ type, mimeType, name, content, origin, size }) => ({
    type,
    mimeType,
    fileName: name,
    content,
    origin,
    sizeBytes: size,
  }));
  const answer = await core.host.call("chat.send", { ...letter, ...(files.length > 0 && { attachments }) });
  const { runId } = record(answer);
  if (typeof runId !== "string") return "";
  core.runs.set(runId, letter.sessionKey);
  return runId;
}
