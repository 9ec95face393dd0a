import type { Handlers } from "../../shared/channels.ts";
import type { HostAction, Place, PlaceStatus } from "../../shared/records.ts";
import { unwrap } from "../../shared/setup.ts";
import type { SealedKeyStore } from "../link/key-store.ts";
import type { Link } from "../link/link.ts";
import { messageOf } from "../net/error-texts.ts";
import type { Credential, LocalGateway } from "./local-gateway.ts";

export interface PlacesSetting {
  host: LocalGateway;
  link: Link;
  vault: SealedKeyStore;
  /** Tells the windows. */
  announce(status: PlaceStatus): void;
  /** Takes this computer out of the Bots' hands before they move. */
  detachDevice(): Promise<void>;
  /** Opens a folder in the file manager. */
  openFolder(path: string): void;
}

function readCredential(answer: unknown): Credential {
  const { credential, relay } = (answer ?? {}) as Record<string, unknown>;
  if (typeof credential !== "string" || typeof relay !== "string" || !/^https?:\/\/./.test(relay))
    throw new Error("云端没给出本机凭据");
  return { credential, relay };
}

/** Where the Bots live, on this computer or on one in the cloud, and how they move. */
export class Places {
  readonly #setting: PlacesSetting;
  #move: Promise<PlaceStatus> | null = null;
  #step: string | undefined;
  /** Counts the accounts that were joined or left: a move for one before is no longer wanted. */
  #account = 0;

  constructor(setting: PlacesSetting) {
    this.#setting = setting;
  }

  readonly handlers: Pick<Handlers, "place" | "usePlace" | "hostAction" | "unpair"> = {
    place: async () => ({ ...(await this.#status()), ...(this.#step !== undefined && { step: this.#step }) }),
    usePlace: (place) => this.movePlace(place),
    hostAction: async (action) => {
      let status: PlaceStatus;
      try {
        await this.#act(action);
      } finally {
        status = this.#tell(await this.#status());
      }
      return status;
    },
    unpair: async () => {
      if (await this.#setting.link.unpair())
        this.#leaveHost().catch((error) => console.error("[host] not stopped:", messageOf(error)));
    },
  };

  /** One move at a time: who asks for another meanwhile gets this one's outcome. */
  movePlace(place: Place): Promise<PlaceStatus> {
    this.#move ??= this.#moveTo(place).finally(() => {
      this.#move = null;
    });
    return this.#move;
  }

  /** Joins a gateway with a code, and at first settles where the Bots live. */
  async pairThenSettle(code: string): Promise<void> {
    const { host, link, vault } = this.#setting;
    if (!(await link.pair(code))) return;
    const { installed } = host;
    await this.#leaveHost();
    const { setup, grant } = unwrap(code);
    const accountAlone = !setup && grant !== undefined;
    if (accountAlone && !host.possible)
      return link.fail("这个账号还没有电脑在跑 Bot。在 Mac 上装好 Halvex Bot、用同一个账号登录，再回来。");
    if (accountAlone || (installed && link.place === "local")) {
      await this.movePlace("local").catch((error) =>
        link.fail(`没能在这台 Mac 上装好 Bot：${messageOf(error)}`),
      );
      return;
    }
    if (vault.read().place || !host.possible) return;
    const answer = await link.request("/session/place").catch(() => null);
    const { place, online } = (answer ?? {}) as Record<string, unknown>;
    if (place === "local" && online === true) vault.write((keys) => ({ ...keys, place: "cloud" }));
    else
      await this.movePlace("local").catch((error) =>
        console.warn("[place] first setup failed", messageOf(error)),
      );
  }

  /** The gateway on this computer worked for the account that was there before. */
  async #leaveHost(): Promise<void> {
    this.#account += 1;
    await this.#move?.catch(() => {});
    await this.#setting.host.leave();
  }

  /** At start: moves where the environment says, or refreshes the gateway on this computer. */
  async settle(environment = process.env): Promise<void> {
    const { host, link } = this.#setting;
    host.shortenLog();
    const forced = environment.HALVEX_PLACE;
    if (forced === "local" || forced === "cloud")
      await (this.#nothingIn(forced) ? this.#choose(forced) : this.movePlace(forced)).then(
        (status) => console.log("[place]", JSON.stringify(status)),
        (error) => console.error("[place] failed", messageOf(error)),
      );
    else if (link.place === "local" && (await host.outdated()))
      await this.movePlace("local").catch((error) => console.error("[host] update failed", messageOf(error)));
  }

  /** Then nothing has to move, and a gateway that is just being joined must not be disturbed. */
  #nothingIn(place: Place): boolean {
    const { link } = this.#setting;
    return place === "cloud" && link.place === place && !link.session;
  }

  async #choose(place: Place): Promise<PlaceStatus> {
    this.#setting.vault.write((keys) => ({ ...keys, place }));
    return this.#status();
  }

  async #act(action: HostAction): Promise<void> {
    const { host, openFolder } = this.#setting;
    if (action === "reveal") return openFolder(host.state);
    if (action === "restart") {
      this.#tell({ ...(await this.#status()), running: false, step: "正在重启…" });
      return host.restart();
    }
    await host.setAwake(action === "awake");
  }

  async #moveTo(place: Place): Promise<PlaceStatus> {
    const { host, link, detachDevice } = this.#setting;
    const account = this.#account;
    const cloud = (there: Place) =>
      link.session?.descriptor
        ? link.session.send("/session/place", { method: "POST", body: { place: there } })
        : Promise.resolve(null);
    try {
      if (place === "local") {
        const { installed } = host;
        await host.install(
          async () => readCredential(await link.request("/session/host", { method: "POST" })),
          (step) => this.#tell({ place: link.place, installed, running: false, awake: host.awake, step }),
        );
        this.#still(account);
        await cloud("local").catch(() => {});
      } else {
        const answer = (await cloud("cloud")) as { place?: unknown } | null;
        if (answer?.place !== undefined && answer.place !== "cloud")
          throw new Error("云电脑没开成，Bot 还在这台 Mac 上");
      }
      await detachDevice();
      this.#still(account);
      await link.usePlace(place);
      return this.#tell(await host.status(place));
    } catch (error) {
      this.#tell({ ...(await this.#status()), error: messageOf(error) });
      throw error;
    }
  }

  #still(account: number): void {
    if (account !== this.#account) throw new Error("这个账号已经不在用了");
  }

  #status(): Promise<PlaceStatus> {
    return this.#setting.host.status(this.#setting.link.place);
  }

  #tell(status: PlaceStatus): PlaceStatus {
    this.#step = status.step;
    this.#setting.announce(status);
    return status;
  }
}
