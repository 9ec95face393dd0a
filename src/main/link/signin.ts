import { createHash, randomBytes } from "node:crypto";
import type { SignIn } from "../../shared/records.ts";
import { cloudOrigin } from "../../shared/setup.ts";
import type { KeyStore } from "./connection-keys.ts";
import { deviceName, systemName } from "./device.ts";

export const foreignSignIn = "这个登录不是这台电脑刚发起的，没有用它。请在这里重新点「连接」";

/** The six digits that the sign-in page shows too, so that the person sees that both belong together. */
export function matchCode(challenge: string): string {
  const number = createHash("sha256").update(challenge).digest().readUInt32BE(0) % 1_000_000;
  return String(number).padStart(6, "0").replace(/^.../, "$& ");
}

function parameter(link: string, name: string): string | null {
  const [, value] = new RegExp(`[?&]${name}=([^&#]*)`).exec(link) ?? [];
  if (value === undefined) return null;
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** The sign-in in the person's browser, of which there is one at most. */
export class BrowserSignIn {
  readonly #vault: KeyStore;
  readonly #environment: NodeJS.ProcessEnv;
  #pending: (SignIn & { challenge: string }) | null = null;

  constructor(vault: KeyStore, environment = process.env) {
    this.#vault = vault;
    this.#environment = environment;
  }

  /** What was opened last, until it comes home or is given up. */
  get pending(): SignIn | null {
    return this.#pending && { url: this.#pending.url, code: this.#pending.code };
  }

  /**
   * Makes the address to open in the browser. The person may have typed where the cloud service lives; null when
   * nobody has said so yet.
   */
  async begin(typed?: string, via?: string): Promise<SignIn | null> {
    const origin = typed ? cloudOrigin(typed) : this.#knownOrigin();
    if (typed && !origin) throw new Error("这不像云电脑的地址");
    if (!origin) return null;
    if (typed) this.#vault.write((keys) => ({ ...keys, cloud: origin }));

    const challenge = randomBytes(24).toString("base64url");
    const device = [...(await deviceName())].slice(0, 64).join("") || "这台电脑";
    const query = new URLSearchParams({ from: "app", challenge, device, platform: systemName() });
    const path = via === "google" || via === "apple" ? `/connect/${via}/start` : "/connect";
    this.#pending = { url: `${origin}${path}?${query}`, code: matchCode(challenge), challenge };
    return this.pending;
  }

  /** Takes an app link or a code. `matched` when it answers the sign-in that was begun here; another one fails. */
  accept(link: string): { code: string; matched: boolean } {
    const code = URL.canParse(link) ? parameter(link, "code") : null;
    if (code === null) return { code: link, matched: false };
    const challenge = parameter(link, "challenge");
    if (challenge === null) return { code, matched: false };
    if (challenge !== this.#pending?.challenge) throw new Error(foreignSignIn);
    this.#pending = null;
    return { code, matched: true };
  }

  cancel(): void {
    this.#pending = null;
  }

  #knownOrigin(): string | null {
    return cloudOrigin(this.#vault.read().cloud) ?? cloudOrigin(this.#environment.HALVEX_CLOUD_URL);
  }
}
