import { numeric, record, worded } from "../../../app/model/read.ts";
import { textOfDemo } from "../message.ts";
import type { Methods, Realm } from "../realm.ts";

/** A few words on either side, so that the person sees what was meant. */
function snippetAround(text: string, at: number, length: number): string {
  const from = Math.max(0, at - 24);
  const to = at + length + 60;
  const words = text.slice(from, to).replace(/\s+/g, " ");
  return `${from > 0 ? "…" : ""}${words}${to < text.length ? "…" : ""}`;
}

export function searchMethods({ sessions }: Realm): Methods {
  return {
    "sessions.search"({ query, limit, scope }) {
      const wanted = worded(query).trim().toLowerCase();
      const { excludeCron, excludeSystem } = record(scope);
      const searched = [...sessions.values()].filter(
        ({ key }) => wanted !== "" && !(excludeCron === true && /:(cron|hook):/.test(key)),
      );
      const hits = searched
        .flatMap(({ key: sessionKey, messages }) =>
          messages.flatMap((message) => {
            const { id: messageId, role, timestamp = 0, provenance } = message;
            if (role !== "user" && role !== "assistant") return [];
            if (excludeSystem === true && provenance) return [];
            const text = textOfDemo(message);
            const at = text.toLowerCase().indexOf(wanted);
            const snippet = snippetAround(text, at, wanted.length);
            return at < 0 ? [] : [{ sessionKey, messageId, role, snippet, timestamp }];
          }),
        )
        .sort((a, b) => b.timestamp - a.timestamp);
      const most = numeric(limit) ?? 25;
      return { results: hits.slice(0, most), truncated: hits.length > most };
    },
  };
}
