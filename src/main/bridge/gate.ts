import {
  botOf,
  type Executors,
  Failure,
  type InvokeRequest,
  isOwnTalk,
  type ScreenHelper,
} from "../../shared/calls.ts";
import { cut, list, type Raw, records, string } from "../../shared/read.ts";
import type { Approval, Decision, LocalSettings, Permission, TrailEntry } from "../../shared/records.ts";
import { oneLine } from "../../shared/visible.ts";
import type { Timed } from "./cards.ts";
import { type App, type Grants, grantMinutes } from "./grants.ts";
import { aimedAt, atFound, targetsOf } from "./targets.ts";
import { appList, stillText, unattended, unattendedText } from "./tool-texts.ts";

interface GateTools {
  helper: ScreenHelper;
  appInFront: Executors["appInFront"];
  grants: Grants;
  missing(command: string): Promise<Permission[]>;
  ask(call: Timed, about: Omit<Approval, "id" | "expiresAt">): Promise<Decision>;
  trail(request: InvokeRequest, entry: Pick<TrailEntry, "command" | "category" | "outcome" | "title">): void;
}

interface Access {
  granted: string[];
  denied: string[];
  validMinutes: number;
  next?: string;
}

interface Passed {
  /** As the call goes on to the helper. */
  params: Raw;
  apps: App[];
  result: Access;
}

const allowedNext =
  "These apps can now be read and operated without further prompts; screen.control and full-screen screenshots still ask each time.";
const deniedNext =
  "The user did not allow these apps. Don't use them; ask the user what they'd like instead.";

const eachNext =
  "Others can write in this conversation, so each step here asks the user. Call the screen tool that you need, with app set.";

/** The cards that speak of what reading old messages does to the screen. */
const speakOfHistory = new Set(["screen.access", "screen.history"]);

/** What asks the person must not be answered by a Bot. */
export const isOurs = ({ id, name }: App): boolean =>
  /halvex/i.test(`${id} ${name}`.replace(/[\p{Cf}\p{DI}]/gu, ""));

export const offLimits = (apps: readonly App[]): Failure =>
  new Failure("OFF_LIMITS", `${appList(apps)}不能让 Bot 操作，没有问用户，也没有执行`);

const mostSnapshots = 200;
/** More than that nobody reads on a card. */
const mostApps = 20;

const names = (apps: readonly App[]) => apps.map(({ name }) => name);

const distinct = <T extends App>(apps: readonly T[]): T[] => {
  const ids = apps.map(({ id }) => id.toLowerCase());
  return apps.filter((_, at) => ids.indexOf(ids[at]!) === at);
};

/** The person lets every Bot use this application, always. */
function alwaysOpen({ readApps }: LocalSettings, { id }: App): boolean {
  const wanted = id.trim().toLowerCase();
  const fits = (app: App) =>
    [app.id.toLowerCase(), app.name.toLowerCase()].includes(wanted) ||
    app.id.toLowerCase().endsWith(`.${wanted}`);
  return wanted !== "" && readApps.some(fits);
}

interface Found extends App {
  /** No Bot may use it. */
  closed: boolean;
  /** No application that runs has this name. */
  unknown?: true;
}

const longestName = 60;

/** The applications that names or identifiers stand for, as the screen helper knows them. */
export async function appEntries(helper: ScreenHelper, wanted: readonly string[]): Promise<Found[]> {
  if (wanted.length === 0) return [];
  const answer = await helper.screenCall("screen.apps", {}, 8000).catch((): Raw => ({}));
  const apps = records(answer.apps).map(({ bundleId, name, offLimits }) => ({
    id: string(bundleId),
    name: string(name),
    closed: offLimits === true,
  }));
  return wanted.map((app) => {
    const key = app.trim().toLowerCase();
    const match =
      apps.find(({ id }) => id.toLowerCase() === key) ??
      apps.find(({ name }) => name.toLowerCase() === key) ??
      apps.find(({ id }) => id.toLowerCase().endsWith(`.${key}`));
    const name = oneLine(match?.name || (app.length > longestName ? `${cut(app, longestName)}…` : app));
    const entry = { id: match?.id || app, name };
    return {
      ...entry,
      closed: match?.closed || isOurs(entry),
      ...(!match && apps.length > 0 && { unknown: true }),
    };
  });
}

/** Lets a Bot at an application only after the person allowed it. */
export function createGate({ helper, appInFront, grants, missing, ask, trail }: GateTools) {
  /** The application of each snapshot that was handed out. */
  const snapshots = new Map<string, string>();

  /** What the call would read or operate. */
  function wantedBy({ command, params }: InvokeRequest): string[] {
    if (command === "screen.access") {
      const apps = list(params.apps)
        .map((app) => string(app).trim())
        .filter(Boolean);
      if (apps.length === 0) throw new Failure("INVALID", 'apps 里要列出这次要用的 App，比如 ["钉钉"]');
      if (apps.length > mostApps) throw new Failure("INVALID", `apps 一次最多列 ${mostApps} 个`);
      return apps;
    }
    const { apps, snapshots: shown } = targetsOf(command, params);
    const known = shown.map((id) => snapshots.get(id)).filter((app) => app !== undefined);
    if (known.length < shown.length)
      throw new Failure("STALE_SNAPSHOT", "snapshotId 太旧了，看不出是哪个 App 的，所以没有执行");
    return [...apps, ...known];
  }

  /** A call that names nothing is about what lies in front as it comes: by a press on a card that would be this application. */
  async function aimed(request: InvokeRequest): Promise<InvokeRequest> {
    const { command, params, sessionKey } = request;
    if (command === "screen.access" || !targetsOf(command, params).loose) return request;
    const next = "\n下一步：换个工具——用 app 指明要用哪个 App 再调";
    if (unattended(sessionKey))
      throw new Failure(
        "NOT_ALLOWED",
        `现在是例行在自动运行，不能用「最前面的 App」，所以没有执行，重试也一样。${next}`,
      );
    const front = await appInFront();
    if (!front) throw new Failure("INVALID_INPUT", `看不出最前面的是哪个 App，所以没有执行。${next}`);
    return { ...request, params: aimedAt(front.id, command, params) };
  }

  /**
   * Passes with the applications that the call may use, or fails. A call from elsewhere has to be asked about each time,
   * so that it passes with those that it names.
   */
  async function gate(call: Timed, local: LocalSettings): Promise<Passed> {
    const request = await aimed(call.request);
    const { command, params, sessionKey } = request;
    const bot = botOf(sessionKey);
    const access = command === "screen.access";
    const wanted = wantedBy(request);
    const found = await appEntries(helper, wanted);
    const barred = found.filter(({ closed }) => closed);
    if (barred.length > 0) throw offLimits(distinct(barred));
    const apps = distinct(found).map(({ closed: _, ...app }) => app);
    const plain = atFound(command, params, new Map(wanted.map((name, at) => [name, found[at]!.id])));
    if (!isOwnTalk(sessionKey)) {
      if (!access && apps.length !== 1)
        throw new Failure("INVALID_INPUT", "这里一次只能用一个 App，没有执行。\n下一步：重试——分开调");
      const result = { granted: [], denied: [], validMinutes: 0, next: eachNext };
      // Its card names the application, also where the call only has one of its snapshots.
      return { params: access ? plain : { ...plain, app: apps[0]!.id }, apps, result };
    }
    const history = command === "screen.history";
    const closed = apps.filter((app) => !grants.renew(bot, app, history) && !alwaysOpen(local, app));
    const lacking = await missing(command);
    const passed: Passed = {
      params: plain,
      apps,
      result: { granted: names(apps), denied: [], validMinutes: grantMinutes, next: allowedNext },
    };
    if (closed.length === 0 && lacking.length === 0) return passed;

    if (unattended(sessionKey)) {
      if (lacking.length > 0) throw new Failure("PERMISSION_MISSING", unattendedText(lacking));
      throw new Failure(
        "NOT_ALLOWED",
        `${appList(closed)}还没被允许使用。现在是例行在自动运行，没人能点授权，所以没有执行，重试也一样；在结果里告诉用户：在 Halvex Bot 里让你先做一次，按弹出的卡片允许，之后 30 分钟内例行就能用`,
      );
    }

    const shown = closed.length > 0 ? closed : apps;
    const title = `使用${appList(shown)}`;
    const note = (outcome: TrailEntry["outcome"]) =>
      trail(request, { command: "screen.access", category: "screen", outcome, title });
    const { decision } = await ask(call, {
      ...(sessionKey !== undefined && { sessionKey }),
      command,
      category: "screen",
      title,
      mustAsk: false,
      ...(string(params.app) && { app: string(params.app) }),
      ...(lacking.length > 0 && { system: lacking }),
      access: {
        apps: shown,
        ...(string(params.reason) && { reason: oneLine(string(params.reason)) }),
        history: speakOfHistory.has(command),
      },
    });
    if (decision === "deny" || decision === "never") {
      note("denied");
      if (!access)
        throw new Failure("DENIED", `用户没有允许使用${appList(shown)}，不要再试，问问用户想怎么做`);
      const result = { granted: [], denied: names(shown), validMinutes: grantMinutes, next: deniedNext };
      return { params, apps: [], result };
    }
    const still = lacking.length > 0 ? await missing(command) : [];
    if (still.length > 0) {
      note("failed");
      throw new Failure("PERMISSION_MISSING", stillText(still));
    }
    grants.give(bot, apps, speakOfHistory.has(command));
    note("allowed");
    return passed;
  }

  return {
    gate,
    /** A snapshot of one application leads back to it. */
    remember(snapshotId: unknown, apps: readonly App[]): void {
      const [app] = apps;
      if (!string(snapshotId) || !app || apps.length > 1) return;
      snapshots.delete(string(snapshotId));
      snapshots.set(string(snapshotId), app.id);
      if (snapshots.size > mostSnapshots) snapshots.delete(snapshots.keys().next().value ?? "");
    },
  };
}
