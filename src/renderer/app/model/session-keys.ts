import type { Chat } from "../../../shared/methods/chats.ts";

/** The session of a Bot's main chat. A room's running reply stands under the same form of its chat id. */
export const keyOf = (id: string): string => `agent:${id}:main`;

/** The Bot that a session belongs to. */
export const idOf = (key: string): string | undefined => /^agent:([^:]+):/.exec(key)?.[1];

/** A session as the gateway's methods want it. */
export const chatOf = (sessionKey: string): Chat => ({ sessionKey, agentId: idOf(sessionKey) ?? "" });

const threadKey =
  /^agent:[^:]+:(?:dashboard|subagent):[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i;

/** Background tasks and reply threads have sessions of their own. */
export const isThreadKey = (key: string): boolean => threadKey.test(key);
