import { record, string } from "../../shared/read.ts";
import type { Approval, Decision } from "../../shared/records.ts";

type Call = (method: string, params: Record<string, unknown>) => Promise<unknown>;

export interface MirrorTools {
  /** The link's own connection … */
  call: Call;
  /** … and the one beside it, which hears no events. */
  callAside: Call;
  deviceName(): Promise<string>;
  now(): number;
  /** The card still waits here. */
  waits(id: string): boolean;
  /** Hands on an answer that was given elsewhere; fails when the card waits no more. */
  decide(id: string, decision: Decision): void;
}

const most = { title: 80, pause: 480 };
const leastMs = 5_000;
/** What follows it counts as parameters, which a card shows only when asked. */
const end = "\n---\n";

/** Shows this computer's cards on the person's other devices, too: whichever answer comes first counts. */
export class Mirrors {
  readonly #tools: MirrorTools;
  /** Card to the gateway's id of its mirror, while both are open. */
  readonly #open = new Map<string, string>();

  constructor(tools: MirrorTools) {
    this.#tools = tools;
  }

  async mirror(card: Approval): Promise<void> {
    const { callAside, deviceName, now, waits } = this.#tools;
    if (card.command === "vault.use") return;
    const title = `在 ${await deviceName()} 上${card.title}`;
    const pause = [card.pause, card.detail, card.code].filter(Boolean).join("。") || "这一步要你批准";
    // Nobody can agree to what is cut off or folded away.
    if (title.length > most.title || pause.length > most.pause || pause.includes(end)) return;
    const answer = await callAside("plugin.approval.request", {
      pluginId: "halvex-mac",
      title,
      description: `${pause}${end}{}`,
      toolName: card.command,
      ...(card.sessionKey !== undefined && { sessionKey: card.sessionKey }),
      timeoutMs: Math.max(card.expiresAt - now(), leastMs),
      twoPhase: true,
      allowedDecisions: ["allow-once", "deny"],
    }).catch(() => null);
    const id = string(record(answer).id);
    if (!id) return;
    if (waits(card.id)) this.#open.set(card.id, id);
    else this.#resolve(id, "deny");
  }

  /** Another device answered. */
  resolved(payload: unknown): void {
    const { id, decision } = record(payload);
    const [card] = [...this.#open].find(([, mirror]) => mirror === id) ?? [];
    if (card === undefined || (decision !== "allow-once" && decision !== "deny")) return;
    this.#open.delete(card);
    try {
      this.#tools.decide(card, { decision: decision === "deny" ? "deny" : "once" });
    } catch {
      // It ran out meanwhile.
    }
  }

  /** The card was answered here; one that ran out leaves its mirror to do the same. */
  settle(card: string, decision?: Decision): void {
    const id = this.#open.get(card);
    this.#open.delete(card);
    if (id === undefined || !decision) return;
    const refused = decision.decision === "deny" || decision.decision === "never";
    this.#resolve(id, refused ? "deny" : "allow-once");
  }

  #resolve(id: string, decision: "allow-once" | "deny"): void {
    this.#tools.call("plugin.approval.resolve", { id, decision }).catch(() => {});
  }
}
