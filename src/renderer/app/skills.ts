import type { Host } from "../../shared/channels.ts";
import { readSkillFile, type SkillFile, type SkillKind } from "../../shared/methods/bots.ts";
import { number, record, records, string, text } from "../../shared/read.ts";
import { unlessMissing } from "../../shared/unheard.ts";

/** One skill of a Bot, as the list shows it. */
export interface SkillItem {
  name: string;
  description: string;
  kind: SkillKind;
  off: boolean;
  emoji: string;
  uses?: number;
  lastUsed?: number;
}

const kinds: Record<string, SkillKind> = {
  "vezuzido-workshop": "learned",
  "vezuzido-workspace": "workspace",
  "vezuzido-extra": "platform",
  "vezuzido-bundled": "platform",
};

/** Joins what a Bot can do with how often it did. */
export function collect(status: unknown, workshop: unknown): SkillItem[] {
  const used = new Map(records(record(workshop).skills).map((one) => [string(one.name), one]));
  return records(record(status).skills).flatMap((skill): SkillItem[] => {
    const source = string(skill.source);
    const kind = Object.hasOwn(kinds, source) ? kinds[source]! : undefined;
    if (!kind) return [];
    if (kind === "platform" && (skill.blockedByAllowlist === true || skill.eligible === false)) return [];
    const name = string(skill.name);
    const { useCount, lastUsedAtMs } = used.get(name) ?? {};
    return [
      {
        name,
        description: string(skill.description),
        kind,
        off: skill.disabled === true,
        emoji: text(skill.emoji, 16),
        uses: number(useCount),
        lastUsed: number(lastUsedAtMs),
      },
    ];
  });
}

/** A skill's file. Older gateways show only those that a Bot has learnt, and nobody can change them there. */
export async function readSkill(
  host: Pick<Host, "call">,
  agentId: string,
  { name, kind }: Pick<SkillItem, "name" | "kind">,
): Promise<SkillFile> {
  const file = await host.call("halvex.skills.read", { agentId, name }).catch(unlessMissing);
  if (file) return readSkillFile(file);
  if (kind !== "learned") throw new Error("Bot 引擎更新之后才看得到技能内容");
  const { content } = record(await host.call("skills.workshop.read", { agentId, name }));
  return { name, kind, content: string(content), hash: "", editable: false };
}
