import type { Host } from "../../shared/channels.ts";
import { type Proposal, readProposal } from "../../shared/cloud/bots.ts";
import { amount, isRecord, list, type Raw, record, records, string } from "../../shared/read.ts";
import { messageOf } from "../../shared/scrub.ts";
import { unlessMissing } from "../../shared/unheard.ts";
import { readFile, setFile } from "./bot-files.ts";
import { type DiffRow, diff, merge } from "./model/profile.ts";
import { readSkill } from "./skills.ts";

// What Bots want to change about themselves, until the person has decided.

interface SkillChange {
  kind: "skill";
  id: string;
  name: string;
  summary: string;
  /** A skill of that name exists already. */
  replaces: boolean;
  at: number;
}

export type RuleChange = { kind: "rule" } & Proposal;

export type PendingChange = SkillChange | RuleChange;

type Remote = Pick<Host, "call" | "session">;

const timeOf = (item: PendingChange): number => (item.kind === "skill" ? item.at : item.createdAt);

/** A Bot's pending changes, newest first. One source may have none to give; fails where neither answers. */
export async function readPending(host: Remote, botId: string): Promise<PendingChange[]> {
  const [workshop, proposals] = await Promise.allSettled([
    host.call("skills.workshop.list", { agentId: botId }),
    host.session("/session/proposals"),
  ]);
  if (workshop.status === "rejected" && proposals.status === "rejected") throw workshop.reason;
  const answerOf = (end: PromiseSettledResult<unknown>) =>
    end.status === "fulfilled" ? end.value : undefined;
  const skills = skillChanges(record(answerOf(workshop)));
  return [...skills, ...ruleChanges(answerOf(proposals), botId)].sort(
    (one, other) => timeOf(other) - timeOf(one),
  );
}

function skillChanges({ skills, drafts }: Raw): SkillChange[] {
  const known = new Set(records(skills).map(({ name }) => name));
  return records(drafts).flatMap(({ id, skillName, summary, createdAtMs }): SkillChange[] => {
    if (typeof id !== "string" || typeof skillName !== "string") return [];
    return [
      {
        kind: "skill",
        id,
        name: skillName,
        summary: string(summary),
        replaces: known.has(skillName),
        at: amount(createdAtMs),
      },
    ];
  });
}

const ruleChanges = (answer: unknown, botId: string): RuleChange[] =>
  list(Array.isArray(answer) ? answer : record(answer).proposals)
    .filter(isRecord)
    .filter(({ id, status, owner }) => {
      const mine = String(owner).toLowerCase() === botId.toLowerCase();
      return mine && status === "pending" && typeof id === "string";
    })
    .map(readProposal)
    .map((rule) => ({ kind: "rule", ...rule, title: rule.title || rule.file || "改规则" }));

/** The texts before and after a change. A new skill has none before it. */
export async function preview(
  host: Remote,
  botId: string,
  item: PendingChange,
): Promise<{ before: string; after: string }> {
  if (item.kind === "skill") {
    const params = { agentId: botId, name: item.name, draftId: item.id };
    const after = string(record(await host.call("skills.workshop.read", params)).content);
    const replaced = item.replaces && (await readSkill(host, botId, { name: item.name, kind: "learned" }));
    return { before: replaced ? replaced.content : "", after };
  }
  if (item.appliedBy === "cloud") return { before: item.current ?? "", after: item.result ?? "" };
  const { content } = await readFile(host, botId, item.file);
  return { before: content, after: merge(item.content ?? "", content, item.file) };
}

/** A change as it stands by now, and what it comes to: the Bot may have gone on writing. */
export async function asItStands<T extends PendingChange>(host: Remote, botId: string, item: T) {
  const all = await readPending(host, botId).catch((): PendingChange[] => []);
  const now = all.find(({ id, kind }) => id === item.id && kind === item.kind);
  const newest = (now as T | undefined) ?? item;
  return { item: newest, ...(await preview(host, botId, newest)) };
}

/**
 * What comes of the skill that a Bot has drafted, to be read first; empty where nothing changes. The Bot may call it
 * otherwise in the chat: then `any` draft will do, and the latest is meant.
 */
export async function draftedText(host: Remote, bot: string, skill: string, any = false): Promise<string> {
  const workshop = await host.call("skills.workshop.list", { agentId: bot }).catch(unlessMissing);
  const drafts = skillChanges(record(workshop));
  const named = drafts.filter(({ name }) => name === skill);
  const [latest] = (named.length > 0 || !any ? named : drafts).sort((one, other) => other.at - one.at);
  if (!latest) return "";
  const { before, after } = await preview(host, bot, latest);
  if (!before) return after;
  return diff(before, after)
    .map(({ mark, line }) => `${mark} ${line}`)
    .join("\n");
}

const writable = ["AGENTS.md", "SOUL.md", "IDENTITY.md", "USER.md", "MEMORY.md"];
const asleep = "云电脑醒来后才能看改了什么";

/** Why a rule change can't be approved here yet. */
export function blocker({ appliedBy, problem, result, file, content }: RuleChange): string | undefined {
  if (appliedBy === "cloud") return problem || (result === undefined ? asleep : undefined);
  if (!writable.includes(file)) return "这份文件要由云电脑代写，先在「电脑」页更新一次云电脑";
  return content === undefined ? asleep : undefined;
}

/** Whether the changed text of a file isn't there yet: nothing can be compared. */
export const isUntold = ({ appliedBy, result, content }: RuleChange): boolean =>
  (appliedBy === "cloud" ? result : content) === undefined;

/** Why a change isn't taken where nothing but the Bot's own words tells of it; empty where nothing changes. */
export function unseen(rows: readonly DiffRow[]): string {
  const some = (sign: DiffRow["mark"]) => rows.some(({ mark, line }) => mark === sign && line.trim());
  if (some("-")) return "划掉的几行会从它的文件里删掉，看过再决定。";
  if (some("+")) return "这几行会写进它的文件，看过再决定。";
  return some(" ") ? "收下后它会照着这些做，看过再决定。" : "";
}

export const changedMeanwhile = "它刚才又改过，再看一遍";

/**
 * Fails with a message for the person; the change is then still pending. `before` is the file that the person agreed to
 * change: what the Bot has written since would go with it.
 */
export async function decide(
  host: Remote,
  botId: string,
  item: PendingChange,
  approve: boolean,
  before?: string,
): Promise<void> {
  if (item.kind === "skill") {
    const method = approve ? "skills.workshop.applyDraft" : "skills.workshop.discardDraft";
    await host.call(method, { agentId: botId, name: item.name, draftId: item.id });
    return;
  }
  const answer = (body: { status: "approved" | "rejected"; apply?: boolean }) =>
    host.session(`/session/proposals/${encodeURIComponent(item.id)}`, { method: "POST", body });
  if (!approve) {
    await answer({ status: "rejected" });
    return;
  }
  const reason = blocker(item);
  if (reason) throw new Error(reason);
  if (item.appliedBy === "cloud") {
    const told = record(await answer({ status: "approved", apply: true }));
    const { applied } = isRecord(told.proposal) ? record(told.proposal) : told;
    if (applied !== true) throw new Error("云电脑没确认写进去了");
    return;
  }
  await setFile(host, botId, item.file, (current) => {
    if (before !== undefined && current !== before) throw new Error(changedMeanwhile);
    return merge(item.content ?? "", current, item.file);
  });
  await answer({ status: "approved" }).catch((error) => {
    throw new Error(`已经写进去了，但没能记下你同意过：${messageOf(error)}`);
  });
}
