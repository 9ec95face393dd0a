/*
 * Searches the text that a person sees in the chats, regardless of case, and returns the newest
 * hits with a snippet each. Sessions are sifted first, then messages by role and origin, and only
 * what remains is turned into shown text.
 */
import { numeric, record, worded } from "../../../../shared/read.ts";
import { readMessage } from "../../../app/model/message-reading.ts";
import type { Stored } from "../message.ts";
import type { Methods, Realm } from "../realm.ts";

/** What a person reads of a message. */
function shownText(message: Stored, now: number): string {
  const reading = readMessage(message, message.id, now);
  return reading.kind === "user" || reading.kind === "bot" ? (reading.line?.text ?? "") : "";
}

/** A few words on either side, so that the person sees what was meant. */
function snippetAround(text: string, at: number, length: number): string {
  // A match of 4 letters at 30 in a text of 200 gives the stretch from 6 to 94, with an ellipsis
  // at both ends. White space is folded after the cut, so that the positions still fit.
  const from = Math.max(0, at - 24);
  const to = at + length + 60;
  const words = text.slice(from, to).replace(/\s+/g, " ");
  return `${from > 0 ? "…" : ""}${words}${to < text.length ? "…" : ""}`;
}

export function searchMethods({ sessions, clock }: Realm): Methods {
  return {
    "sessions.search"({ query, limit, scope }) {
      const wanted = worded(query).trim().toLowerCase();
      const { excludeCron, excludeSystem } = record(scope);
      // An empty query must drop out here, since indexOf would find it at 0 in every message.
      const searched = [...sessions.values()].filter(
        ({ key }) => wanted !== "" && !(excludeCron === true && /:(cron|hook):/.test(key)),
      );
      const hits = searched
        .flatMap(({ key: sessionKey, messages }) =>
          messages.flatMap((message) => {
            const { id: messageId, role, timestamp = 0, provenance } = message;
            if (role !== "user" && role !== "assistant") return [];
            if (excludeSystem === true && provenance) return [];
            const text = shownText(message, clock.now());
            const at = text.toLowerCase().indexOf(wanted);
            const snippet = snippetAround(text, at, wanted.length);
            return at < 0 ? [] : [{ sessionKey, messageId, role, snippet, timestamp }];
          }),
        )
        .sort((a, b) => b.timestamp - a.timestamp);
      // With no limit given, 26 hits come back as 25 results and truncated true.
      const most = numeric(limit) ?? 25;
      return { results: hits.slice(0, most), truncated: hits.length > most };
    },
  };
}
