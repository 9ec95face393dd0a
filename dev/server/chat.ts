/*
 * Wraps the chat methods of a `World` with what a gateway adds: paged history, stored attachments
 * and protection against sending twice. `chat.send` turns attachments into lines of text before
 * passing the message on, and remembers the answer under its key. The subscribe methods only mark
 * the client.
 */
import type { World } from "../../src/renderer/demo/world/contract.ts";
import type { Method } from "./gateway.ts";
import { createHistory } from "./history.ts";
import { type InboundFiles, keepInbound } from "./uploads.ts";

interface Attachment {
  mimeType?: string;
  fileName?: string;
  content?: string;
}

export function chatMethods(world: World, inbound: InboundFiles): Record<string, Method> {
  const history = createHistory();
  /** What became of every message that was sent, by its key, for it may come twice. */
  const sent = new Map<string, Promise<unknown>>();

  return {
    async "chat.history"(params) {
      const answer = (await world.request("chat.history", params)) as { messages: { id: string }[] };
      // What `history` returns is spread last, so it replaces fields of the same name in the
      // answer.
      return { ...answer, ...history(String(params.sessionKey), answer.messages, params) };
    },
    "chat.send"(params) {
      const key = `${params.sessionKey} ${params.idempotencyKey}`;
      const before = sent.get(key);
      // A repeat gets the very same promise, even while the first is still running, and its
      // attachments are not stored again.
      if (before) return before;
      const { attachments, message, ...rest } = params;
      const lines = (Array.isArray(attachments) ? (attachments as Attachment[]) : []).map((file) => {
        const type = file.mimeType ?? "application/octet-stream";
        const bytes = Buffer.from(file.content ?? "", "base64");
        return `[media attached: ${keepInbound(inbound, file.fileName ?? "file", { type, bytes })} (${type})]`;
      });
      // The text "hi" with one PNG becomes two lines, the second ending in "(image/png)]".
      const answer = world.request("chat.send", { ...rest, message: [message, ...lines].join("\n") });
      sent.set(key, answer);
      // A failed message is forgotten so that it can be sent again with the same key. The caller
      // still sees the failure, since `answer` itself is returned.
      answer.catch(() => sent.delete(key));
      return answer;
    },
    "sessions.subscribe"(_, client) {
      client.listens = true;
      return {};
    },
    "sessions.messages.subscribe"({ key }, client) {
      client.watches.add(String(key));
      return {};
    },
  };
}
