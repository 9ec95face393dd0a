import type { Handlers } from "../../shared/channels.ts";
import { record } from "../../shared/read.ts";
import type { HostAction, Place, PlaceStatus } from "../../shared/records.ts";
import { unwrap } from "../../shared/setup.ts";
import { when } from "../../shared/times.ts";
import type { Question } from "../desktop/desktop.ts";
import { accountOf, isOwn, living } from "../link/connection-keys.ts";
import type { SealedKeyStore } from "../link/key-store.ts";
import type { Link } from "../link/link.ts";
import { messageOf } from "../net/error-texts.ts";
import { type Facts, homeOf } from "./home.ts";
import type { Credential, LocalGateway } from "./local-gateway.ts";

interface PlacesSetting {
  host: LocalGateway;
  link: Link;
  vault: SealedKeyStore;
  /** Tells the windows. */
  announce(status: PlaceStatus): void;
  /** Takes this computer out of the Bots' hands before they move. */
  detachDevice(): Promise<void>;
  /** Opens a folder in the file manager. */
  openFolder(path: string): void;
  /** Asks the person; who isn't asked agrees. */
  ask?(question: Omit<Question, "window">): Promise<boolean>;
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
  /** The code that leads, or has led, to the gateway that is there. */
  #used: { code: string; outcome: Promise<string | undefined> } | null = null;

  constructor(setting: PlacesSetting) {
    this.#setting = setting;
  }

  readonly handlers: Pick<Handlers, "place" | "usePlace" | "hostAction" | "unpair"> = {
    place: async () => ({ ...(await this.#status()), ...(this.#step !== undefined && { step: this.#step }) }),
    usePlace: (place) => this.#bring(place),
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
      this.#used = null;
      if (await this.#setting.link.unpair())
        this.#leaveHost().catch((error) => console.error("[host] not stopped:", messageOf(error)));
    },
  };

  /** The next start goes on with a move that a quit cuts short: the cloud service may know of it already. */
  async #bring(place: Place): Promise<PlaceStatus> {
    this.#want(place);
    try {
      return await this.movePlace(place);
    } finally {
      this.#want(undefined);
    }
  }

  #want(place: Place | undefined): void {
    this.#setting.vault.write((keys) => {
      if (keys.moving === place) return keys;
      const { moving, ...others } = keys;
      return place ? { ...others, moving: place } : others;
    });
  }

  /** One move at a time: who asks for another meanwhile gets this one's outcome. */
  movePlace(place: Place): Promise<PlaceStatus> {
    this.#move ??= this.#moveTo(place).finally(() => {
      this.#move = null;
    });
    return this.#move;
  }

  /**
   * Joins a gateway with a code and goes where its Bots live; answers why what was joined before still is. A code is good
   * for one time: whoever presses its link once more comes to the same gateway.
   */
  pairThenSettle(code: string): Promise<string | undefined> {
    if (this.#used?.code === code && this.#setting.link.state.phase !== "unpaired") return this.#used.outcome;
    const forget = () => {
      if (this.#used === used) this.#used = null;
    };
    const used = { code, outcome: this.#joinThenSettle(code, forget) };
    this.#used = used;
    return used.outcome;
  }

  async #joinThenSettle(code: string, unused: () => void): Promise<string | undefined> {
    const { link } = this.#setting;
    const possible = this.#possible;
    const { joined, reason } = await link.pair(code);
    if (!joined) {
      unused();
      return reason;
    }
    const { session } = link;
    const { setup, grant } = unwrap(code);
    const fresh = !setup && grant !== undefined;
    const home = homeOf(this.#facts({ fresh, possible }));
    // Whoever quits while the Bots are being installed finds them at the next start.
    if (home) this.#keep(home);
    await this.#leaveHost();
    if (home === "local" && fresh) await this.#recognise();
    if (link.session !== session) return undefined; // they have gone elsewhere meanwhile
    if (home === "local") await this.#install();
    else if (home && (fresh || link.state.place !== home)) await link.start();
    else if (!home && fresh) {
      await link.unpair(); // the next start would look for Bots where there are none
      link.fail("这个账号还没有电脑在跑 Bot。在 Mac 上装好 Halvex Bot、用同一个账号登录，再回来。");
    } else if (!home) await this.#askHome(possible);
    return undefined;
  }

  get #possible(): boolean {
    const { possible, installed } = this.#setting.host;
    return possible || installed;
  }

  #facts(known: Pick<Facts, "fresh" | "possible" | "told">): Facts {
    const keys = this.#setting.vault.read();
    return { own: isOwn(keys), before: keys.place, ...known };
  }

  #keep(place: Place): void {
    this.#setting.vault.write((keys) => living(place, keys));
  }

  /**
   * Accounts without a computer in the cloud are alike in their names: only the person can say whether the Bots that
   * lived here before are theirs. Until then nobody's are opened, also after a quit.
   */
  async #recognise(): Promise<void> {
    const { host, link, vault, ask = async () => true } = this.#setting;
    const { session } = link;
    const name = accountOf(vault.read()) ?? "";
    const known = host.namesakes(name);
    if (known.length === 0) return;
    const be = (account: string) => vault.write((keys) => living("local", { ...keys, account }));
    let number = 2;
    while (known.some(({ account }) => account === `${name}#${number}`)) number++;
    be(`${name}#${number}`);
    for (const { account, usedAt } of known) {
      const mine = await ask({
        message: `这台 Mac 上还有 ${when(usedAt)} 用过的 Bot 和对话，是你的吗？`,
        detail: "是你的就接着用。不是的话从头开始，它们原样留着，等主人回来。",
        accept: "接着用",
        decline: "不是我的",
      });
      if (link.session !== session) return;
      if (mine) return void be(account);
    }
  }

  /** Goes by the word of the cloud service. Until there is one, the Bots of the joined gateway are the right ones. */
  async #askHome(possible = this.#possible): Promise<void> {
    const { link } = this.#setting;
    const { session } = link;
    const answer = await link.request("/session/place").catch(() => null);
    if (link.session !== session) return;
    const told = answer === null ? null : { online: record(answer).online === true };
    const home = homeOf(this.#facts({ fresh: false, possible, told }));
    if (home === "local") await this.#install();
    else if (home) this.#keep(home);
  }

  /** Whoever has no other Bots to go on with hears why these could not be installed. */
  async #install(): Promise<void> {
    const { host, link } = this.#setting;
    const { session } = link;
    const alone = link.place === "local" && !host.installed;
    await this.movePlace("local").catch((error) => {
      if (!alone) console.warn("[place] not installed:", messageOf(error));
      else if (link.session === session) link.fail(`没能在这台 Mac 上装好 Bot：${messageOf(error)}`);
    });
  }

  /** The gateway on this computer worked for the account that was there before, whose person may quit at once. */
  async #leaveHost(): Promise<void> {
    const { host } = this.#setting;
    const move = this.#move;
    await host.leave();
    if (move) {
      await move.catch(() => {});
      await host.leave();
    }
    this.#setting.vault.write((keys) => {
      const { leaving, ...others } = keys;
      return leaving ? others : keys;
    });
  }

  /** At start: moves where the environment says, goes on with what a quit cut short, or refreshes what runs here. */
  async settle(environment = process.env): Promise<void> {
    const { host, link, vault } = this.#setting;
    host.shortenLog();
    if (vault.read().leaving) await this.#leaveHost(); // a quit came first
    const { place, moving } = vault.read();
    if (place) this.#keep(place); // earlier versions didn't say whose Bots live there
    const { account } = vault.read();
    if (account !== undefined && isOwn(vault.read())) host.claim(account);
    const forced = environment.HALVEX_PLACE;
    if (forced === "local" || forced === "cloud")
      await (this.#nothingIn(forced) ? this.#choose(forced) : this.movePlace(forced)).then(
        (status) => console.log("[place]", JSON.stringify(status)),
        (error) => console.error("[place] failed", messageOf(error)),
      );
    else if (moving)
      await this.movePlace(moving).then(
        () => this.#want(undefined),
        (error) => console.error("[place] not moved:", messageOf(error)),
      );
    else if (place === "local" && (await host.outdated())) await this.#install();
    else if (!place && link.session) await this.#askHome();
    host.follow();
  }

  /** Then nothing has to move, and a gateway that is just being joined must not be disturbed. */
  #nothingIn(place: Place): boolean {
    const { link } = this.#setting;
    return place === "cloud" && link.place === place && !link.session;
  }

  async #choose(place: Place): Promise<PlaceStatus> {
    this.#keep(place);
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
    const { host, link, vault, detachDevice } = this.#setting;
    const { session } = link;
    const still = () => {
      if (link.session !== session) throw new Error("这个账号已经不在用了");
    };
    const cloud = (there: Place) =>
      session?.descriptor
        ? session.send("/session/place", { method: "POST", body: { place: there } })
        : Promise.resolve(null);
    try {
      if (place === "local") {
        const { installed } = host;
        await host
          .install(
            async () => {
              still();
              const issued = readCredential(await link.request("/session/host", { method: "POST" }));
              still();
              return { ...issued, account: accountOf(vault.read()) };
            },
            (step) => this.#tell({ place: link.place, installed, running: false, awake: host.awake, step }),
          )
          .finally(still);
        this.#keep("local"); // before the cloud service says that they are on some computer
        await cloud("local").catch(() => {});
      } else {
        this.#tell({ ...(await this.#status()), step: "正在切换…" });
        const answer = (await cloud("cloud")) as { place?: unknown } | null;
        if (answer?.place !== undefined && answer.place !== "cloud")
          throw new Error("云电脑没开成，Bot 还在这台 Mac 上");
      }
      await detachDevice();
      still();
      await link.usePlace(place);
      return this.#tell(await host.status(place));
    } catch (error) {
      this.#tell({ ...(await this.#status()), error: messageOf(error) });
      throw error;
    }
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
