import { Failure } from "../../shared/calls.ts";
import { isRecord, list, numeric, type Raw, record, string } from "../../shared/read.ts";

/** What a call names, and whether the screen helper will go by that. */
interface Targets {
  /** Applications, by name or identifier. */
  apps: string[];
  snapshots: string[];
  /** It, or one of its steps, is aimed at nothing and so means whatever lies in front. */
  loose: boolean;
}

const appFields = new Set(["app", "bundleId"]);

function look(value: unknown, found: Targets): void {
  if (Array.isArray(value)) for (const one of value) look(one, found);
  if (!isRecord(value)) return;
  for (const [key, member] of Object.entries(value)) {
    const into = appFields.has(key) ? found.apps : key === "snapshotId" ? found.snapshots : null;
    if (!into) look(member, found);
    else if (typeof member === "string") {
      if (member.trim()) into.push(member.trim());
    } else if (member !== null && member !== undefined)
      throw new Failure("INVALID_INPUT", `${key} 要写成文字`);
  }
}

const filled = (value: unknown): boolean =>
  typeof value === "string" ? value.trim() !== "" : value !== undefined && value !== null;

/**
 * The same aim in the words that the helper reads. It takes a blank for whatever lies in front, also where one in a step
 * stands before what the whole call names.
 */
function aimed({ app, bundleId, snapshotId, ...rest }: Raw): Raw {
  const plain = (value: unknown) => (typeof value === "string" ? value.trim() : value);
  const named = filled(app)
    ? { app: plain(app), ...(filled(bundleId) && { bundleId }) }
    : { app: plain(bundleId) };
  return {
    ...(filled(named.app) && named),
    ...(filled(snapshotId) && { snapshotId: plain(snapshotId) }),
    ...rest,
  };
}

const mostMinutes = 30;

/** The parameters of a screen command as they are judged, and then run. */
export function screenParams(command: string, params: Raw): Raw {
  const own = aimed(params);
  if (command === "screen.control" && params.action === "start")
    return { ...own, minutes: Math.min(Math.max(numeric(params.minutes) || 10, 1), mostMinutes) };
  if (command !== "screen.batch") return own;
  if (!Array.isArray(params.actions)) throw new Failure("INVALID_INPUT", "actions 要写成列表");
  return { ...own, actions: params.actions.map((step) => aimed(record(step))) };
}

/** The same call at the applications that were found and allowed: the helper might take their names for others. */
export function atFound(command: string, params: Raw, ids: ReadonlyMap<string, string>): Raw {
  const at = (one: Raw): Raw =>
    string(one.app) ? { ...one, app: ids.get(string(one.app)) ?? one.app } : one;
  const own = at(params);
  return command === "screen.batch" ? { ...own, actions: list(params.actions).map(record).map(at) } : own;
}

const aims = ({ app, snapshotId }: Raw): boolean => string(app) !== "" || string(snapshotId) !== "";

/** The same call, with this application where it is aimed at nothing. */
export function aimedAt(app: string, command: string, params: Raw): Raw {
  const at = (one: Raw): Raw => (aims(one) ? one : { ...one, app });
  const steps = command === "screen.batch" ? list(params.actions).map(record) : [];
  return steps.length > 0 ? { ...params, actions: steps.map(at) } : at(params);
}

/**
 * Everything that a call names as an application or a snapshot, wherever in its parameters: all of it has to be allowed.
 * Only what stands at the top, or in a step of a batch, is where the call goes.
 */
export function targetsOf(command: string, params: Raw): Targets {
  const found: Targets = { apps: [], snapshots: [], loose: false };
  look(params, found);
  const steps = command === "screen.batch" ? list(params.actions).map(record) : [];
  return { ...found, loose: !aims(params) && !(steps.length > 0 && steps.every(aims)) };
}
