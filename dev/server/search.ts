import type { World } from "../../src/renderer/demo/world/contract.ts";
import type { Method } from "./gateway.ts";

interface Hit {
  sessionKey: string;
  messageId: string;
  role: string;
  snippet: string;
  timestamp: number;
}

interface Message {
  id: string;
  role: string;
  content: unknown;
  timestamp?: number;
  provenance?: { kind?: string };
}

const textOf = (content: unknown): string => {
  if (typeof content === "string") return content;
  if (!Array.isArray(content)) return "";
  return content.map((part) => (part?.type === "text" ? String(part.text) : "")).join("\n");
};

/** A few words on either side, so that the person sees what was meant. */
function snippetAround(text: string, at: number, length: number): string {
  const from = Math.max(0, at - 24);
  const to = at + length + 60;
  const words = text.slice(from, to).replace(/\s+/g, " ");
  return `${from > 0 ? "…" : ""}${words}${to < text.length ? "…" : ""}`;
}

export function searchMethods(world: World): Record<string, Method> {
  async function allKeys(): Promise<string[]> {
    const [{ agents }, { sessions }] = (await Promise.all([
      world.request("agents.list", {}),
      world.request("sessions.list", {}),
    ])) as [{ agents: { id: string }[] }, { sessions: { key: string }[] }];
    return [...new Set([...agents.map(({ id }) => `agent:${id}:main`), ...sessions.map(({ key }) => key)])];
  }

  return {
    async "sessions.search"({ query, limit, scope }) {
      const wanted = String(query ?? "")
        .trim()
        .toLowerCase();
      const most = typeof limit === "number" ? limit : 25;
      const { excludeCron, excludeSystem } = (scope ?? {}) as Record<string, unknown>;
      const hits: Hit[] = [];
      for (const sessionKey of wanted ? await allKeys() : []) {
        if (excludeCron && /:(cron|hook):/.test(sessionKey)) continue;
        const agentId = sessionKey.split(":")[1];
        const { messages } = (await world.request("chat.history", { sessionKey, agentId })) as {
          messages: Message[];
        };
        for (const { id, role, content, timestamp = 0, provenance } of messages) {
          if (role !== "user" && role !== "assistant") continue;
          if (excludeSystem && provenance?.kind === "internal_system") continue;
          const text = textOf(content);
          const at = text.toLowerCase().indexOf(wanted);
          if (at < 0) continue;
          const snippet = snippetAround(text, at, wanted.length);
          hits.push({ sessionKey, messageId: id, role, snippet, timestamp });
        }
      }
      hits.sort((a, b) => b.timestamp - a.timestamp);
      return { results: hits.slice(0, most), truncated: hits.length > most };
    },
  };
}
