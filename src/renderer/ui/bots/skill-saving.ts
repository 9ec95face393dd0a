import type { Host } from "../../../shared/channels.ts";
import type { SkillFile } from "../../../shared/methods/bots.ts";
import { record, records } from "../../../shared/read.ts";
import { unlessDone } from "../../app/see-through.ts";

/** Keeps a skill of a Bot: a new one, or in place of the version that was opened. */
export async function saveSkill(
  host: Host,
  agentId: string,
  name: string,
  content: string,
  opened?: SkillFile,
) {
  const version = opened ? { base: opened.hash } : { create: true as const };
  await unlessDone<unknown>(
    () => host.call("halvex.skills.save", { agentId, name, content, ...version }),
    async () => record(await host.call("halvex.skills.read", { agentId, name })).content === content,
  );
}

/** Takes a skill out of use; it can be taken back. */
export async function archiveSkill(host: Host, agentId: string, name: string) {
  await unlessDone<unknown>(
    () => host.call("skills.workshop.archive", { agentId, name, reason: "removed in the App" }),
    async () => {
      const { skills } = record(await host.call("skills.status", { agentId }));
      return Array.isArray(skills) && !records(skills).some((one) => one.name === name);
    },
  );
}
