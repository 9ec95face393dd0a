import type { Host } from "../../../shared/channels.ts";
import { record, records } from "../../../shared/read.ts";
import { seeThrough } from "../../app/see-through.ts";
import type { Store } from "../../app/store/ops.ts";

// An answer may have got lost, now or at the last try: what stands there by now decides.

/** Keeps a skill of a Bot: a new one, or in place of the version that was opened. */
export async function saveSkill(host: Host, agentId: string, name: string, content: string, base?: string) {
  const version = base === undefined ? { create: true as const } : { base };
  await host.call("halvex.skills.save", { agentId, name, content, ...version }).catch(async (error) => {
    const stands = await host.call("halvex.skills.read", { agentId, name }).catch(() => undefined);
    if (record(stands).content !== content) throw error;
  });
}

/** Takes a skill out of use; it can be taken back. */
export async function archiveSkill(store: Store, agentId: string, name: string) {
  const { host } = store;
  const archived = { agentId, name, reason: "removed in the App" };
  await seeThrough(store, () => host.call("skills.workshop.archive", archived)).catch(async (error) => {
    const { skills } = record(await host.call("skills.status", { agentId }).catch(() => undefined));
    if (!Array.isArray(skills) || records(skills).some((one) => one.name === name)) throw error;
  });
}
