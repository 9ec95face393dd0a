import type { LinkState } from "../../shared/records.ts";
import type { Connection } from "./connection.ts";

/**
 * The practice gateway that `npm start` runs beside the application, by its setup code. It is joined when nothing
 * else is, and anew when it has moved or no longer knows this computer, as after a fresh build.
 */
export class Practice {
  /** It is on its way: the sign-in screen, if it shows, goes at once. */
  joining = false;
  #code: string | undefined;
  #join: (code: string) => void;

  constructor(code: string | undefined, join: (code: string) => void) {
    this.#code = code;
    this.#join = join;
  }

  /** At start: true when it is being joined. */
  begin({ vault, hostOf }: Pick<Connection, "vault" | "hostOf">): boolean {
    if (vault.locked) return false;
    const { gateway } = vault.read();
    if (gateway && this.#code && new URL(gateway).host === hostOf(this.#code)) return false;
    return this.#enter();
  }

  hear({ phase }: LinkState): void {
    if (phase === "offline") this.#enter();
    if (phase !== "ready") return;
    this.#code = undefined;
    this.joining = false;
  }

  #enter(): boolean {
    const code = this.#code;
    this.#code = undefined;
    if (!code) return false;
    this.joining = true;
    this.#join(code);
    return true;
  }
}
