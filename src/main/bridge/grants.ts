import type { ScreenGrant } from "../../shared/records.ts";

export const grantMinutes = 30;
const lasts = grantMinutes * 60_000;

export interface App {
  /** The application's identifier, or what the Bot called it when none fits. */
  id: string;
  name: string;
}

interface Grant extends ScreenGrant {
  /** Its card said that reading old messages takes over the screen. */
  history: boolean;
}

/** Which applications each Bot may use; forgotten when the shell ends. */
export class Grants {
  readonly #bots = new Map<string, Map<string, Grant>>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** The Bot may use this application; asking counts as a use. */
  renew(agentId: string, { id }: App, history = false): boolean {
    const grant = this.#bots.get(agentId)?.get(id.toLowerCase());
    if (!grant || grant.until < this.#now()) return false;
    grant.until = this.#now() + lasts;
    return grant.history || !history;
  }

  give(agentId: string, apps: readonly App[], history = false): void {
    const granted = this.#bots.get(agentId) ?? new Map<string, Grant>();
    this.#bots.set(agentId, granted);
    for (const { id, name } of apps) {
      const app = id.toLowerCase();
      const before = this.renew(agentId, { id, name }, true);
      granted.set(app, { agentId, app, name, until: this.#now() + lasts, history: history || before });
    }
  }

  clear(): void {
    this.#bots.clear();
  }

  listGrants(): ScreenGrant[] {
    const all = [...this.#bots.values()].flatMap((granted) => [...granted.values()]);
    return all.filter(({ until }) => until >= this.#now()).map(({ history: _, ...grant }) => grant);
  }

  revokeGrant(agentId: string, app: string): void {
    this.#bots.get(agentId)?.delete(app.toLowerCase());
  }
}
