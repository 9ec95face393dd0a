import { GatewayClient, type GatewayPlatform, type RequestOptions } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";
import type { EventFrame } from "../../gateway/protocol.ts";

interface FailoverSetting {
  /** The gateway's addresses, the best one first. */
  addresses: string[];
  /** How to connect to one of them, with credentials that are good now. */
  options(url: string): Promise<ConnectOptions>;
  platform: GatewayPlatform;
}

/** What is heard until `stopAndWait` is called. */
interface FailoverHooks {
  /** The gateway let the client in; again after each loss. */
  connected(): void;
  event(frame: EventFrame): void;
  /** The connection is gone and is being made anew. */
  lost(): void;
  /** The gateway won't have this client: no more is tried. */
  refused(why: { detailCode: string | null; reason: string }): void;
  /** No address lets the client come near; with what the last one did. No more is tried. */
  unreachable(error?: Error): void;
  /** Nothing could be made ready to ask an address: no more is tried. */
  unready(error: unknown): void;
}

const failuresPerAddress = 3;

/** A connection that is kept up at whichever of a gateway's addresses answers. */
export class Failover {
  readonly #setting: FailoverSetting;
  readonly #hooks: FailoverHooks;
  #client: GatewayClient | null = null;
  #stopped = false;
  #index = 0;
  /** The addresses that were tried in vain since the last success. */
  #tried = 0;
  /** It was connected and is so no more. */
  #lost = false;

  constructor(setting: FailoverSetting, hooks: FailoverHooks) {
    this.#setting = setting;
    this.#hooks = hooks;
    void this.#connect();
  }

  /** The address that answers now, or is tried. */
  get url(): string {
    const { addresses } = this.#setting;
    return addresses[this.#index % addresses.length] ?? "";
  }

  get ahead(): number {
    return this.#client?.ahead ?? 0;
  }

  async request(method: string, params?: unknown, options?: RequestOptions): Promise<unknown> {
    if (!this.#client) throw new Error("还没连上网关");
    return this.#client.request(method, params, options);
  }

  async stopAndWait(): Promise<void> {
    this.#stopped = true;
    await this.#client?.stopAndWait();
  }

  async #connect(): Promise<void> {
    try {
      const options = await this.#setting.options(this.url);
      if (!this.#stopped) this.#open(options);
    } catch (error) {
      if (!this.#stopped) this.#hooks.unready(error);
    }
  }

  /**
   * Each address is tried twice at most. A gateway that was lost may only be starting anew: the second time it gets
   * a minute.
   */
  #open(options: ConnectOptions): void {
    const { addresses, platform } = this.#setting;
    const { event, refused } = this.#hooks;
    let greeted = false;
    let failures = 0;
    let last: Error | undefined;
    const client = new GatewayClient(
      {
        ...options,
        failures: this.#lost && this.#tried >= addresses.length ? failuresPerAddress : 0,
        onEvent: event,
        onReconnectPaused: refused,
        onConnectError: (error) => {
          last = error;
        },
        onHelloOk: () => {
          greeted = true;
          failures = 0;
          this.#lost = true;
          this.#tried = 0;
          this.#hooks.connected();
        },
        onClose: () => {
          if (greeted) {
            greeted = false;
            this.#hooks.lost();
            return;
          }
          failures += 1;
          if (failures < failuresPerAddress) return;
          client.stop();
          this.#index += 1;
          this.#tried += 1;
          if (this.#tried === 2 * addresses.length) this.#hooks.unreachable(last);
          else void this.#connect();
        },
      },
      platform,
    );
    this.#client = client;
    client.start();
  }
}
