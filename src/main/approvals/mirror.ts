import { record, string } from "../../shared/read.ts";
import type { Approval, Decision } from "../../shared/records.ts";

type Call = (method: string, params: Record<string, unknown>) => Promise<unknown>;

interface MirrorTools {
  /** The link's own connection … */
  call: Call;
  /** … and the one beside it, which hears no events. */
  callAside: Call;
  deviceName(): Promise<string>;
  now(): number;
  /** The card still waits here. */
  waits(id: string): boolean;
  /** Hands on a refusal that was given elsewhere; fails when the card waits no more. */
  decide(id: string, decision: Decision): void;
}

const most = { title: 80, pause: 480 };
const leastMs = 5_000;
/** What follows it counts as parameters, which a card shows only when asked. */
const end = "\n---\n";

interface Mirror {
  card: Approval;
  /** At the gateway; empty while nothing is asked there. */
  id: string;
}

/**
 * Shows this computer's cards on other devices, too, where they can be refused. The gateway tells nobody who answered, and
 * guests are among them: a yes counts only here.
 */
export class Mirrors {
  readonly #tools: MirrorTools;
  /** By card, as long as it waits. */
  readonly #open = new Map<string, Mirror>();
  /** The cards for which the gateway is being asked to. */
  readonly #asking = new Set<string>();

  constructor(tools: MirrorTools) {
    this.#tools = tools;
  }

  async mirror(card: Approval): Promise<void> {
    const { deviceName, waits } = this.#tools;
    if (card.command === "vault.use" || this.#asking.has(card.id)) return;
    const title = `在 ${await deviceName()} 上${card.title}`;
    const pause = [card.pause, card.detail, card.code].filter(Boolean).join("。") || "这一步要你批准";
    // Nobody can agree to what is cut off or folded away.
    if (title.length > most.title || pause.length > most.pause || pause.includes(end)) return;
    this.#asking.add(card.id);
    const id = await this.#request(card, title, `${pause}${end}{}`);
    this.#asking.delete(card.id);
    if (waits(card.id)) this.#open.set(card.id, { card, id });
    else if (id) this.#resolve(id, "deny");
  }

  async #request(card: Approval, title: string, description: string): Promise<string> {
    const { callAside, now } = this.#tools;
    const answer = await callAside("plugin.approval.request", {
      pluginId: "halvex-mac",
      title,
      description,
      toolName: card.command,
      ...(card.sessionKey !== undefined && { sessionKey: card.sessionKey }),
      timeoutMs: Math.max(card.expiresAt - now(), leastMs),
      twoPhase: true,
      allowedDecisions: ["allow-once", "deny"],
    }).catch(() => null);
    return string(record(answer).id);
  }

  /**
   * The link is back, and nobody repeats what was answered meanwhile: what the gateway doesn't ask any more, though it
   * waits here, is asked once more.
   */
  catchUp(questions: readonly unknown[]): void {
    const asked = new Set(questions.map((question) => record(question).id));
    for (const { card, id } of this.#open.values()) if (!asked.has(id)) void this.mirror(card);
  }

  /** Somebody elsewhere answered. */
  resolved(payload: unknown): void {
    const { id, decision } = record(payload);
    const [card] = [...this.#open].find(([, mirror]) => mirror.id === id) ?? [];
    if (card === undefined || decision !== "deny") return;
    this.#open.delete(card);
    try {
      this.#tools.decide(card, { decision });
    } catch {
      // It ran out meanwhile.
    }
  }

  /** The card was answered here, or nothing may come of it any more; one that ran out leaves its mirror to do the same. */
  settle(card: string, decision?: Decision): void {
    const mirror = this.#open.get(card);
    this.#open.delete(card);
    if (!mirror?.id || (!decision && mirror.card.expiresAt <= this.#tools.now())) return;
    const agreed = decision && decision.decision !== "deny" && decision.decision !== "never";
    this.#resolve(mirror.id, agreed ? "allow-once" : "deny");
  }

  #resolve(id: string, decision: "allow-once" | "deny"): void {
    this.#tools.call("plugin.approval.resolve", { id, decision }).catch(() => {});
  }
}
