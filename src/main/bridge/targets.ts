import { Failure } from "../../shared/calls.ts";
import { isRecord, list, type Raw } from "../../shared/read.ts";

/** What a call points at, in its steps too. */
export interface Targets {
  /** Applications, by name or identifier. */
  apps: string[];
  snapshots: string[];
  /** It, or one of its steps, points at nothing and so means whatever lies in front. */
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

const lookAt = (value: unknown): Targets => {
  const found: Targets = { apps: [], snapshots: [], loose: false };
  look(value, found);
  found.loose = found.apps.length + found.snapshots.length === 0;
  return found;
};

/** Everything that a call names as an application or a snapshot, wherever in its parameters. */
export function targetsOf(params: Raw): Targets {
  const { actions, ...own } = params;
  const steps = list(actions).map(lookAt);
  const loose = lookAt(own).loose && (steps.length === 0 || steps.some((step) => step.loose));
  return { ...lookAt(params), loose };
}
