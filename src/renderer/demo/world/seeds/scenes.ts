import type { Message } from "../message.ts";

/** What a scene adds at the end of the Bots' chats. */
export function sceneMessages(_scene: string, _now: number): Record<string, Message[]> {
  return {};
}
