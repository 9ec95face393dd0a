import { localTools, toolOf } from "../../shared/local.ts";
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
}

const leastMs = 5_000;

interface Mirror {
  card: Approval;
  /** At the gateway; empty while nothing is asked there. */
  id: string;
}

/** What is asked, in none of the Bot's words. To the settings the end of a recording is one with its beginning. */
function kindOf({ command, title }: Approval): string {
  if (command === "meeting.stop") return title;
  return localTools.find(({ id }) => id === toolOf(command))?.title ?? "使用 App";
}

/**
 * Tells the person's other devices that this computer waits for an answer, and nothing more: guests read it, too, and the
 * gateway tells nobody who answered.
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
    this.#asking.add(card.id);
    const id = await this.#request(card, `在 ${await deviceName()} 上${kindOf(card)}`);
    this.#asking.delete(card.id);
    if (waits(card.id)) this.#open.set(card.id, { card, id });
    else if (id) this.#resolve(id, "deny");
  }

  async #request(card: Approval, title: string): Promise<string> {
    const { callAside, now } = this.#tools;
    const answer = await callAside("plugin.approval.request", {
      pluginId: "halvex-mac",
      title,
      description: "到那台电脑上看和回答\n---\n{}",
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
