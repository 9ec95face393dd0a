import type { ScreenGrant } from "../../shared/records.ts";

export const grantMinutes = 30;
const lasts = grantMinutes * 60_000;

export interface App {
  /** The application's identifier, or what the Bot called it when none fits. */
  id: string;
  name: string;
}

/** Which applications each Bot may use; forgotten when the shell ends. */
export class Grants {
  readonly #bots = new Map<string, Map<string, ScreenGrant>>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** The Bot may use this application; asking counts as a use. */
  renew(agentId: string, { id }: App): boolean {
    const grant = this.#bots.get(agentId)?.get(id.toLowerCase());
    if (!grant || grant.until < this.#now()) return false;
    grant.until = this.#now() + lasts;
    return true;
  }

  give(agentId: string, apps: readonly App[]): void {
    const granted = this.#bots.get(agentId) ?? new Map<string, ScreenGrant>();
    this.#bots.set(agentId, granted);
    for (const { id, name } of apps) {
      const app = id.toLowerCase();
      granted.set(app, { agentId, app, name, until: this.#now() + lasts });
    }
  }

  clear(): void {
    this.#bots.clear();
  }

  listGrants(): ScreenGrant[] {
    const all = [...this.#bots.values()].flatMap((granted) => [...granted.values()]);
    return all.filter(({ until }) => until >= this.#now()).map((grant) => ({ ...grant }));
  }

  revokeGrant(agentId: string, app: string): void {
    this.#bots.get(agentId)?.delete(app.toLowerCase());
  }
}
