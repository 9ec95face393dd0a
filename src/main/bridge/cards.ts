import { askerOf, Failure, type InvokeRequest } from "../../shared/calls.ts";
import type { Clock } from "../../shared/clock.ts";
import type { Approval, Decision } from "../../shared/records.ts";

export interface CardHooks {
  /** A card waits for the person. */
  approval(card: Approval): void;
  /** It was answered, or nobody did in time. */
  settled(id: string, decision?: Decision): void;
}

/** A call as it arrived: its time runs whoever is asked meanwhile. */
export interface Timed {
  request: InvokeRequest;
  /** The gateway no longer waits for the answer then. */
  endsAt: number;
}

/** The Bot was told by now that nothing came of a call whose time is over. */
export function checkTime({ endsAt }: Pick<Timed, "endsAt">, clock: Clock): void {
  if (clock.now() >= endsAt) throw new Failure("TIMEOUT", "等得太久，这次调用已经过时了，没有执行");
}

const budget = { margin: 5_000, least: 15_000, most: 170_000 };

export const expired = "这个请求已经过期了";

/** A Bot that asks for more at once buries the person, and what matters with them; others who write to it wait apart. */
const mostOfBot = 20;

interface Waiting {
  asker: string;
  about: Omit<Approval, "id" | "expiresAt">;
  endsAt: number;
  /** Does at once what has to be done before the card may go, or fails. */
  before(decision: Decision): void;
  answer(decision: Decision): void;
  fail(why: Failure): void;
}

/** The questions of this computer that wait for an answer. */
export class Cards {
  readonly #waiting = new Map<string, Waiting>();
  readonly #hooks: CardHooks;
  readonly #clock: Clock;
  readonly #newId: () => string;

  constructor(hooks: CardHooks, clock: Clock, newId: () => string) {
    this.#hooks = hooks;
    this.#clock = clock;
    this.#newId = newId;
  }

  get pendingIds(): string[] {
    return [...this.#waiting.keys()];
  }

  /** Fails for whoever has asked for so much already. */
  checkRoom(asker: string): void {
    if ([...this.#waiting.values()].filter((card) => card.asker === asker).length >= mostOfBot)
      throw new Failure("BUSY", `已经有 ${mostOfBot} 项在等用户批准。\n下一步：重试——等有了答复再调`);
  }

  /** Shows a card and waits for the person. */
  async ask(
    { request, endsAt }: Timed,
    about: Omit<Approval, "id" | "expiresAt">,
    before: Waiting["before"] = () => {},
  ): Promise<Decision> {
    checkTime({ endsAt }, this.#clock);
    const asker = askerOf(request.sessionKey);
    this.checkRoom(asker);
    const id = this.#newId();
    const now = this.#clock.now();
    const lasts = Math.min(Math.max(endsAt - now - budget.margin, budget.least), budget.most);
    const decided = new Promise<Decision>((answer, fail) => {
      const cancel = this.#clock.after(lasts, () => this.#lapse(id));
      this.#waiting.set(id, {
        asker,
        about,
        endsAt: Math.min(endsAt, now + lasts),
        before,
        answer(decision) {
          cancel();
          answer(decision);
        },
        fail(why) {
          cancel();
          fail(why);
        },
      });
    });
    this.#hooks.approval({ id, ...about, expiresAt: now + lasts });
    return decided;
  }

  decide(id: string, decision: Decision): void {
    const card = this.#waiting.get(id);
    const agreed = decision.decision !== "deny" && decision.decision !== "never";
    // A timer may be late, as after the computer slept: what was allowed too late must not run.
    if (card && agreed && this.#clock.now() >= card.endsAt) this.#lapse(id);
    else if (card) {
      if (agreed) card.before(decision);
      this.#waiting.delete(id);
      card.answer(decision);
      this.#hooks.settled(id, decision);
      return;
    }
    throw new Error(expired);
  }

  /** Nobody waits for any answer any more. */
  lapseAll(): void {
    for (const id of this.pendingIds) this.#lapse(id);
  }

  /** Ends what the person need not answer any more, and says why. */
  refuse(refusalOf: (about: Waiting["about"]) => Failure | undefined): void {
    for (const [id, { about }] of [...this.#waiting]) {
      const why = refusalOf(about);
      if (why) this.#lapse(id, why);
    }
  }

  #lapse(id: string, why?: Failure): void {
    const card = this.#waiting.get(id);
    if (!card) return;
    this.#waiting.delete(id);
    const code = card.about.command === "vault.use" ? "handle_expired" : "TIMEOUT";
    card.fail(why ?? new Failure(code, "用户没有及时回应，可能不在电脑前"));
    this.#hooks.settled(id);
  }
}
