import { randomUUID } from "node:crypto";
import {
  type Executors,
  Failure,
  holderOf,
  type InvokeRequest,
  type InvokeResult,
  isOwnTalk,
  type Plan,
} from "../../shared/calls.ts";
import { type Clock, wait } from "../../shared/clock.ts";
import { type CommandMeta, metaOf } from "../../shared/commands.ts";
import { toolName, toolOf } from "../../shared/local.ts";
import { cut, isTooDeep, type Raw, string } from "../../shared/read.ts";
import type { Approval, Decision, LocalSettings, Permission, TrailEntry } from "../../shared/records.ts";
import { runTitle } from "../../shared/trail.ts";
import { oneLine, quotable, visible } from "../../shared/visible.ts";
import type { LocalStore } from "../local-settings/local-settings.ts";
import { messageOf } from "../net/error-texts.ts";
import { Turns } from "../turns.ts";
import { type CardHooks, Cards, checkTime, expired, type Timed } from "./cards.ts";
import { createDestinations } from "./destinations.ts";
import { appEntries, createGate, isOurs, offLimits } from "./gate.ts";
import { Grants } from "./grants.ts";
import { inTime, timeLeft, unfinished } from "./in-time.ts";
import { type Call, endsOthersMeeting, isQuiet, planOf, type Review } from "./plan.ts";
import { type ScreenHooks, ScreenRunner } from "./screen.ts";
import { isOff, refusalOf } from "./switches.ts";
import { screenParams } from "./targets.ts";
import {
  gated,
  modeOf,
  permissionsOf,
  stillText,
  systemPause,
  unattended,
  unattendedText,
} from "./tool-texts.ts";
import { keepLogin, useVault, type VaultTools, vaultParams, vaultQuestion } from "./vault.ts";

interface BridgeHooks extends CardHooks, ScreenHooks {
  trail(entry: TrailEntry): void;
  review: Review;
}

interface BridgeTools extends VaultTools {
  settings: LocalStore;
  executors: Executors;
  hooks: BridgeHooks;
  clock: Clock;
  /** A new random UUID. */
  newId?(): string;
}

type Ask = Extract<Plan, { kind: "ask" }>;

/** A call that may run unasked doesn't wait longer for a second opinion. */
const reviewMs = 5000;

/** What a call does, in one sentence in which nothing but the quotations is the Bot's. */
function titleOf(info: CommandMeta, params: Raw): string {
  const plain = (value: unknown) => (typeof value === "string" ? quotable(value) : value);
  const quoted = Object.entries(params).map(([name, value]) => [
    name,
    Array.isArray(value) ? value.map(plain) : plain(value),
  ]);
  return oneLine(info.title(Object.fromEntries(quoted)));
}

/** No call needs more, and what nobody can read through nobody can allow. */
const mostParams = 250_000;
const mostText = 20_000;

/** A note's text as it will be written. */
const noteParams = (params: Raw): Raw => ({ ...params, body: cut(string(params.body), mostText) });

const longTitle = 200;

/** What a card says of a call beside its title, with all that would be written. */
function detailOf(info: CommandMeta, params: Raw): string {
  const short = oneLine(info.detail?.(params) ?? "");
  const { notes, body, title, location } = params;
  const words = [string(title).length > longTitle ? title : "", location, notes, body].map(string);
  const unsaid = words.filter((text) => text.trim() && !short.includes(text));
  if (unsaid.length === 0) return short;
  const facts = oneLine(info.detail?.({ ...params, body: "" }) ?? "");
  return [facts, ...unsaid.map(visible)].filter(Boolean).join("\n");
}

/** Where a command runs, and whether all of it ends with it. */
const whereOf = ({ cwd, keepBackground }: Raw): string =>
  visible(`在 ${string(cwd)}`) +
  (keepBackground === true ? "；命令结束以后，它留在后台的程序会继续运行" : "");

/** Every call of a Bot comes in here, and runs only as far as the person lets it. */
export class Bridge {
  readonly grants: Grants;
  readonly #tools: BridgeTools;
  readonly #newId: () => string;
  readonly #cards: Cards;
  readonly #gate: ReturnType<typeof createGate>;
  readonly #settled: ReturnType<typeof createDestinations>;
  readonly #screen: ScreenRunner;
  /** By Bot, until the gateway is left. */
  #commands = new Turns();
  readonly #judging = new Turns();

  constructor(tools: BridgeTools) {
    const { hooks, clock, executors, newId = randomUUID } = tools;
    this.#tools = tools;
    this.#newId = newId;
    this.grants = new Grants(clock.now);
    this.#cards = new Cards(hooks, clock, newId);
    this.#settled = createDestinations(executors.destinationOf, clock, (asker) =>
      this.#cards.checkRoom(asker),
    );
    this.#screen = new ScreenRunner(executors.screen, hooks, clock, newId);
    this.#gate = createGate({
      helper: executors.screen,
      appInFront: executors.appInFront,
      grants: this.grants,
      missing: (command) => this.missing(command),
      ask: (call, about) => this.#cards.ask(call, about),
      trail: (request, entry) => this.#trail(request, entry),
    });
  }

  /** The cards that wait for an answer, the oldest first. */
  get pendingIds(): string[] {
    return this.#cards.pendingIds;
  }

  /** Hands on a person's answer; fails when nothing waits for it any more. */
  decide(id: string, decision: Decision): void {
    this.#cards.decide(id, decision);
  }

  /** The Bots that asked are gone: nothing that they were allowed holds for others of the same name. */
  leave(): void {
    this.#cards.lapseAll();
    this.#endCommands();
    this.grants.clear();
    this.#tools.executors.shell.leaveShells();
    this.#screen.leave();
  }

  /** What the person switched off ends at once, also what was allowed before. */
  heed(local: LocalSettings): void {
    this.#cards.refuse((card) => refusalOf(local, card));
    const shell = { command: "shell.run", category: "shell", title: "" };
    if (refusalOf(local, shell)) this.#endCommands();
    if (isOff(local, "screen")) this.grants.clear();
    if (isOff(local, "screen") || modeOf(local, "screen.control") === "never") this.#screen.leave();
  }

  #endCommands(): void {
    this.#commands = new Turns();
    this.#tools.executors.shell.endCommands();
  }

  /** Time has passed since the call was judged, and the person may have switched it off, or want to be asked. */
  #checkStill(call: Call & Timed, unasked = false): void {
    const { settings, clock } = this.#tools;
    checkTime(call, clock);
    const local = settings.readLocal();
    const { command } = call.request;
    const refusal = refusalOf(local, { command, category: call.info.category, title: call.title });
    if (refusal) throw refusal;
    if (unasked && JSON.stringify(local) !== JSON.stringify(call.local))
      throw new Failure(
        "UNAVAILABLE",
        "用户刚刚改了这台电脑上的权限，所以没有执行。\n下一步：重试——按新的权限再调一次",
      );
  }

  /** What macOS does not let the screen helper do, of what the command needs. */
  async missing(command: string): Promise<Permission[]> {
    const needed = permissionsOf(command);
    const { screen } = this.#tools.executors;
    if (needed.length === 0 || !screen.screenAvailable()) return [];
    const access = await screen.screenAccess();
    return access ? needed.filter((permission) => !access[permission]) : [];
  }

  /** Never fails: whatever goes wrong is the answer. */
  async invoke(request: InvokeRequest): Promise<InvokeResult> {
    try {
      return { ok: true, payload: await this.#answer(request) };
    } catch (error) {
      const { code } = error as { code?: unknown };
      return { ok: false, code: string(code) || "UNAVAILABLE", message: messageOf(error) || "Error" };
    }
  }

  async #answer(given: InvokeRequest): Promise<unknown> {
    const { settings, clock } = this.#tools;
    const { command } = given;
    const endsAt = clock.now() + given.timeoutMs;
    const info = metaOf(command);
    if (!info) throw new Failure("UNKNOWN_TOOL", `这台电脑上的 Halvex Bot 还不支持 ${command}`);
    if (isTooDeep(given.params) || JSON.stringify(given.params).length > mostParams)
      throw new Failure("INVALID_INPUT", "内容太长了，缩短或者分几次再试");
    const local = settings.readLocal();
    const asked = { command, category: info.category, title: titleOf(info, given.params) };
    const refusal = refusalOf(local, asked);
    if (refusal) throw refusal;
    let request = { ...given, params: await this.#plain(given) };
    const title = titleOf(info, request.params);
    const mode = modeOf(local, command);

    request = { ...request, params: await this.#settled(request) };
    const call: Call & Timed = { request, info, title, local, endsAt };
    if (!gated.has(command)) return this.#planned(call);
    const { apps, result, params } = await this.#gate.gate(call, local);
    call.request = { ...request, params };
    if (command === "screen.access") return result;
    const allowed = isOwnTalk(request.sessionKey) && mode !== "ask" && mode !== "review";
    if (allowed) this.#checkStill(call);
    const payload = (await (allowed ? this.#run(call) : this.#planned(call))) as Raw;
    // The helper has the last word on what a name stands for.
    const seen = { id: string(payload.app), name: string(payload.name) };
    if (isOurs(seen)) throw offLimits([seen]);
    if (command === "screen.observe" || command === "screen.find")
      this.#gate.remember(payload.snapshotId, apps);
    return payload;
  }

  /** Runs a call as the person's settings have it. */
  async #planned(call: Call & Timed): Promise<unknown> {
    const { executors } = this.#tools;
    const { request } = call;
    const { command } = request;
    const lacking = await this.missing(command);
    if (lacking.length > 0 && unattended(request.sessionKey))
      throw new Failure("PERMISSION_MISSING", unattendedText(lacking));
    const plan: Plan =
      command === "meeting.stop" && executors.othersMeeting(request.sessionKey ?? "")
        ? endsOthersMeeting
        : isQuiet(call, executors.isSoAlready?.(command))
          ? { kind: "auto", quiet: true }
          : await this.#judged(call);
    if (plan.kind === "ask") return this.#runAsked(call, plan, lacking);
    if (lacking.length > 0) {
      const ask: Ask = { kind: "ask", mustAsk: false, pause: systemPause(lacking) };
      return this.#runAsked(call, ask, lacking, true);
    }
    return this.#inTurn(call, () => {
      this.#checkStill(call, true);
      if (plan.lease) this.#screen.requireLease(request.sessionKey);
      if (!plan.quiet) this.#note(call, plan.lease ? "lease" : "auto");
      return this.#run(call);
    });
  }

  #judged(call: Call & Timed): Promise<Plan> {
    const { executors, hooks, clock } = this.#tools;
    // What a command reaches is looked up on the disk: a Bot that calls hundreds keeps no other waiting for that.
    const shellRisk = (command: string, folder: string) =>
      this.#judging.take(holderOf(call.request.sessionKey), async () => {
        checkTime(call, clock);
        return executors.shell.shellRisk(command, folder);
      });
    return planOf(call, { shellRisk }, (body) =>
      Promise.race([hooks.review(body), wait(clock, reviewMs).then(() => null)]),
    );
  }

  /** The parameters as everything after sees them: what is asked about is what will run. */
  async #plain({ command, sessionKey, params: { step: _, ...params } }: InvokeRequest): Promise<Raw> {
    if (command === "vault.use") return vaultParams(params);
    if (command === "shell.run") return this.#tools.executors.shell.shellCall(params, sessionKey);
    if (command.startsWith("screen.")) {
      this.#screen.requireHelper();
      return screenParams(command, params);
    }
    const prepared = this.#tools.executors.prepared?.(command, params) ?? params;
    return command === "notes.add" ? noteParams(prepared) : prepared;
  }

  /** Runs what the person allows. */
  async #runAsked(
    call: Call & Timed,
    plan: Ask,
    lacking: Permission[],
    systemOnly = false,
  ): Promise<unknown> {
    const { executors, clock } = this.#tools;
    const { command, sessionKey } = call.request;
    const decision = await this.#askFirst(call, plan, lacking, systemOnly);
    return this.#inTurn(call, async () => {
      if (command === "shell.run")
        await executors.shell.shellFree(sessionKey, call.endsAt - clock.now() - 1000);
      this.#checkStill(call);
      this.#note(call, decision.decision === "turn" ? "turn" : "allowed");
      return this.#run(call, decision);
    });
  }

  /** A Bot runs one command at a time: those that it calls together start one after the other. */
  #inTurn({ request, endsAt }: Call & Timed, run: () => unknown): unknown {
    if (request.command !== "shell.run") return run();
    const commands = this.#commands;
    let waits = true;
    const turn = commands.take(holderOf(request.sessionKey), async () => {
      if (commands !== this.#commands) throw new Failure("TIMEOUT", expired);
      if (!waits) return;
      waits = false;
      return run();
    });
    return inTime(turn, endsAt, this.#tools.clock, () => {
      if (!waits) return turn;
      waits = false;
      throw new Failure("BUSY", "上一条命令还在跑，先 shell.wait 或 shell.cancel");
    });
  }

  /** Settles with the person's consent, or ends the call. */
  async #askFirst(
    call: Call & Timed,
    plan: Ask,
    lacking: Permission[],
    systemOnly: boolean,
  ): Promise<Decision> {
    const { settings, secrets } = this.#tools;
    const { request } = call;
    const question = await this.#question(call, plan, lacking, systemOnly);
    const { form } = question;
    const decision = await this.#cards.ask(call, question, (given) => {
      if (form) keepLogin({ secrets }, form.site, given);
    });
    if (decision.decision === "deny") {
      this.#note(call, "denied");
      throw new Failure("DENIED", "用户这次没有同意，不要马上再试，可以问问用户想怎么做");
    }
    if (decision.decision === "never") {
      settings.writeLocal({ tools: { [toolOf(request.command)]: "never" } });
      this.#note(call, "never");
      throw new Failure("NEVER", "用户设置了以后都不允许，除非用户自己去设置里改回来，不要再试");
    }
    const still = lacking.length > 0 ? await this.missing(request.command) : [];
    if (still.length > 0) {
      this.#note(call, "failed");
      throw new Failure("PERMISSION_MISSING", stillText(still));
    }
    return decision;
  }

  async #question(
    { request, info, title }: Call,
    { mustAsk, pause, reason, code, settings }: Ask,
    lacking: Permission[],
    systemOnly: boolean,
  ): Promise<Omit<Approval, "id" | "expiresAt">> {
    const { command, params, sessionKey } = request;
    const { executors } = this.#tools;
    const app = info.category === "screen" ? string(params.app) : "";
    const [named] = app.includes(".") ? await appEntries(executors.screen, [app]) : [];
    const detail = command === "shell.run" ? whereOf(params) : detailOf(info, params);
    return {
      ...(sessionKey !== undefined && { sessionKey }),
      command,
      category: info.category,
      title: named ? titleOf(info, { ...params, app: named.name }) : title,
      ...(detail && { detail }),
      ...(code && { code }),
      ...(reason && { reason }),
      ...(pause && { pause }),
      ...(settings && { settings }),
      mustAsk,
      ...(command === "vault.use" && vaultQuestion(this.#tools, params)),
      ...(app && { app }),
      ...(lacking.length > 0 && { system: lacking }),
      ...(systemOnly && { systemOnly }),
    };
  }

  #note({ request, info, title }: Call, outcome: TrailEntry["outcome"]): void {
    if (!info.write) return;
    const { command, params } = request;
    const done = command === "shell.run" ? runTitle(visible(string(params.command))) : title;
    // What is refused for good is every call of the kind.
    const what = outcome === "never" ? toolName(command) : done;
    this.#trail(request, { command, category: info.category, outcome, title: what });
  }

  #trail(
    { id, sessionKey }: InvokeRequest,
    entry: Pick<TrailEntry, "command" | "category" | "outcome" | "title">,
  ): void {
    const { hooks, clock } = this.#tools;
    const known = { id: id || this.#newId(), ...(sessionKey !== undefined && { sessionKey }) };
    hooks.trail({ ...known, ...entry, at: clock.now() });
  }

  #run(call: Call & Timed, decision?: Decision): Promise<unknown> {
    const { request, info, endsAt } = call;
    return inTime(this.#execute(call, decision), endsAt, this.#tools.clock, () => {
      throw unfinished(request.command, info);
    });
  }

  async #execute(call: Call & Timed, decision?: Decision): Promise<unknown> {
    const { executors, clock } = this.#tools;
    const { commands } = executors;
    const { command, params, sessionKey } = call.request;
    const unasked = decision === undefined;
    const checkStill = () => this.#checkStill(call, unasked && !gated.has(command));
    if (command === "vault.use") return useVault(this.#tools, params, decision ?? {}, checkStill);
    if (command.startsWith("screen.")) return this.#screen.run(command, params, sessionKey, checkStill);
    const run = Object.hasOwn(commands, command) ? commands[command] : undefined;
    if (!run) throw new Failure("UNKNOWN_TOOL", command);
    // For the rest of a turn the person allows what only reads, and hasn't seen each command.
    return run(params, sessionKey, unasked || decision.decision === "turn", {
      ms: timeLeft(call.endsAt, clock) - 500,
      checkStill,
    });
  }
}
