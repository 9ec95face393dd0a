import type { Executors, InvokeResult } from "../../shared/calls.ts";
import type { Handlers } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import { record, records, string } from "../../shared/read.ts";
import type { Approval, Decision, GatewayEvent, LinkState } from "../../shared/records.ts";
import { Board } from "../approvals/board.ts";
import { Mirrors } from "../approvals/mirror.ts";
import {
  decideAtGateway,
  execApproval,
  hearQuestion,
  pluginApproval,
  questionsIn,
} from "../approvals/questions.ts";
import type { Desktop, Window } from "../desktop/desktop.ts";
import { NodeLink } from "../device-node/device-node.ts";
import { Origins } from "../device-node/origins.ts";
import { broadcast } from "../handle.ts";
import type { Connection } from "../link/connection.ts";
import { accountOf } from "../link/connection-keys.ts";
import { deviceName, introduction, machine } from "../link/device.ts";
import { identityOf } from "../link/identity.ts";
import type { ReachableGateway } from "../link/local-answers.ts";
import type { LocalFile } from "../local-settings/local-settings.ts";
import { messageOf } from "../net/error-texts.ts";
import type { Secrets } from "../secrets/secrets.ts";
import type { MainWindow } from "../windows/main.ts";
import { WindowModes } from "../windows/modes.ts";
import { Bridge } from "./bridge.ts";
import { isOurs } from "./gate.ts";

interface DeviceSetting {
  desktop: Desktop;
  main: MainWindow;
  connection: Pick<Connection, "link" | "vault" | "gateway">;
  local: ReachableGateway;
  settings: LocalFile;
  secrets: Secrets;
  executors: Executors;
  clock: Clock;
  version: string;
  /** Only a Mac lets the Bots at anything. */
  platform: string;
  /** Hears each time that the Bots can reach this computer. */
  online(): void;
}

interface Device {
  readonly handlers: Pick<
    Handlers,
    | "decide"
    | "local"
    | "setLocal"
    | "screenAccess"
    | "screenGrant"
    | "screenApps"
    | "screenGrants"
    | "screenRevoke"
  >;
  /** Asks the person by a dialog, which no Bot answers. */
  readonly ask: Desktop["ask"];
  /** Waits until no Bot's clicks and keys are under way. */
  free(): Promise<void>;
  /** What the link says of itself, and what the gateway tells. */
  hearState(state: LinkState): void;
  hearEvent(event: GatewayEvent): void;
  /** A window's page listens from now on. */
  listens(window: Window): void;
  /** Takes this computer out of the Bots' hands. */
  detach(): Promise<void>;
}

const ofNobody: InvokeResult = {
  ok: false,
  code: "UNAVAILABLE",
  message: "网关没说这个任务是替谁做的，所以没有执行",
};

/** This computer as the Bots may use it, and every question to the person about that. */
export function createDevice(setting: DeviceSetting): Device {
  const { desktop, main, connection, local, settings, secrets, executors, clock, version, platform } =
    setting;
  const { link, vault, gateway } = connection;
  const { screen } = executors;
  const mac = platform === "darwin";
  const call = (method: string, params: Record<string, unknown> = {}) => link.call(method, params);
  const tell = (event: GatewayEvent) => broadcast(desktop, "event", event);

  const board = new Board(desktop, main, clock);
  const modes = new WindowModes(desktop, main, mac, (on, agentId) =>
    tell({ event: "host.compact", payload: { on, agentId } }),
  );
  const mirrors = new Mirrors({
    call,
    callAside: (method, params) => link.callAside(method, params),
    deviceName,
    now: clock.now,
    waits: (id) => bridge.pendingIds.includes(id),
  });

  const bridge: Bridge = new Bridge({
    settings,
    secrets,
    desktop,
    executors,
    clock,
    call,
    hooks: {
      approval(card) {
        board.raise(card, { title: "Halvex Bot 想动你的电脑", body: `${card.title}，等你点一下` }, () => {
          modes.attend();
          void mirrors.mirror(card);
        });
      },
      settled(id, decision) {
        board.drop(id);
        tell({ event: "host.approval.settled", payload: { id, ...(!decision && { lapsed: true }) } });
        mirrors.settle(id, decision);
        if (bridge.pendingIds.length === 0) modes.rest();
      },
      handOver: (work, takeBack) => board.handOver(() => modes.letThrough(work), takeBack),
      inFront: () => desktop.windows.some(({ focused }) => focused),
      using: (on, agentId) => void modes.compact(on, agentId),
      async name(agentId) {
        const { agents } = record(await call("agents.list"));
        const bot = records(agents).find(({ id }) => id === agentId);
        return string(record(bot?.identity).name) || string(bot?.name) || agentId;
      },
      trail: (entry) => board.add(entry),
      review: (body) => link.request("/session/review", { method: "POST", body }),
    },
  });

  const origins = new Origins(call, clock);
  /** The same for whom it really is. */
  async function forOrigin<T extends { sessionKey?: string }>(asked: T): Promise<T> {
    const { sessionKey } = asked;
    return sessionKey ? { ...asked, sessionKey: await origins.of(sessionKey) } : asked;
  }

  const node = new NodeLink({
    link,
    vault,
    gateway,
    local,
    mac,
    introduction: async () => ({
      ...introduction(version, { ...machine, platform }),
      clientDisplayName: await deviceName(),
    }),
    async invoke(request) {
      const known = await forOrigin(request).catch(() => null);
      return known ? bridge.invoke(known) : ofNobody;
    },
    state(status) {
      if (process.env.HALVEX_DEBUG) console.log("[node]", status);
      board.setNode(status);
      if (status === "online") setting.online();
    },
  });

  /** Questions of the gateway that are about to be shown. */
  const coming = new Set<string>();

  async function announce(question: Approval): Promise<void> {
    coming.add(question.id);
    const card = await forOrigin(question).catch(() => question);
    if (coming.delete(card.id)) board.announce(card);
  }

  function drop(id: string): void {
    coming.delete(id);
    board.drop(id);
  }

  /** Cards of the gateway whose answer is on its way. */
  const answering = new Set<string>();

  async function decide(id: string, decision: Decision): Promise<void> {
    answering.add(id);
    try {
      if (await decideAtGateway(call, id, decision, clock)) board.drop(id);
      else bridge.decide(id, decision);
    } finally {
      answering.delete(id);
    }
  }

  /** The gateway may have asked while nobody was there, and somebody elsewhere may have answered. */
  async function catchUp(): Promise<void> {
    for (const [kind, read] of [
      ["exec", execApproval],
      ["plugin", pluginApproval],
    ] as const) {
      const before = board.waiting.filter((id) => id.startsWith(`${kind}:`));
      const answer = await call(`${kind}.approval.list`).catch(() => null);
      if (answer === null) continue;
      const questions = questionsIn(answer);
      for (const question of questions) {
        const card = read(question as never, clock.now());
        if (card && card.expiresAt > clock.now() && !answering.has(card.id)) void announce(card);
      }
      const asked = new Set(questions.map((question) => `${kind}:${string(record(question).id)}`));
      for (const id of before) {
        if (asked.has(id) || answering.has(id)) continue;
        board.drop(id);
        tell({ event: `${kind}.approval.resolved`, payload: { id: id.slice(kind.length + 1) } });
      }
      if (kind === "plugin") mirrors.catchUp(questions);
    }
  }

  /** The Bots that are there get what they were allowed. False when they would have what others were. */
  function serve(): boolean {
    const account = accountOf(vault.read());
    try {
      if (account !== undefined) bridge.heed(settings.serve(account));
      return true;
    } catch (error) {
      console.error("[local]", messageOf(error));
      return false;
    }
  }

  /** Who this computer is to its gateway; each gateway knows it by another name. */
  let joined = "";

  function leave(): void {
    bridge.leave();
    board.clear();
    coming.clear();
    origins.clear();
    void node.detach();
  }

  return {
    handlers: {
      decide,
      local: settings.readLocal,
      setLocal(change) {
        const local = settings.writeLocal(change);
        bridge.heed(local);
        return local;
      },
      screenAccess: () => screen.screenAccess(),
      async screenGrant(pane) {
        const wanted = pane === "screenRecording" ? pane : "accessibility";
        await screen.screenCall("screen.settings", { pane: wanted }, 15_000).catch(() => {});
      },
      async screenApps() {
        const answer = screen.screenAvailable()
          ? await screen.screenCall("screen.apps", {}, 8000).catch(() => null)
          : null;
        return records(record(answer).apps)
          .filter(({ offLimits }) => !offLimits)
          .map(({ bundleId, name }) => ({ id: string(bundleId), name: string(name) }))
          .filter((app) => app.id && app.name && !isOurs(app));
      },
      screenGrants: () => bridge.grants.listGrants(),
      screenRevoke: (agentId, app) => bridge.grants.revokeGrant(String(agentId), String(app)),
    },
    ask: (question) => board.ask(question),
    free: () => board.free(),
    hearState({ phase }) {
      const here =
        phase === "ready"
          ? identityOf(vault, "identity", link.place).deviceId
          : phase === "unpaired"
            ? ""
            : joined;
      if (here !== joined && joined) leave();
      joined = here;
      if (phase === "ready") {
        if (serve()) void node.attach();
        void catchUp();
      } else if (phase !== "connecting" && phase !== "approval") void node.detach();
    },
    hearEvent({ event, payload }) {
      if (event === "exec.approval.requested" || event === "plugin.approval.requested")
        hearQuestion(call, event, payload, clock.now(), (card) => void announce(card));
      if (event === "exec.approval.resolved") drop(`exec:${string(record(payload).id)}`);
      if (event === "plugin.approval.resolved") drop(`plugin:${string(record(payload).id)}`);
    },
    listens: (window) => board.tell(window),
    detach: () => node.detach(),
  };
}
