import { jsonRecord, texts } from "../../shared/read.ts";
import { ofGateway } from "./surroundings/gateway.ts";
import { kept } from "./surroundings/kept.ts";
import { createSignal, removeUnder, write } from "./surroundings/surroundings.ts";

// A Bot's draft of a skill takes the skill's place. What the person has changed there must not go unseen, whenever the
// draft was written.

const prefix = "halvex.own-skill.";
ofGateway(() => removeUnder(kept, prefix));

/** Told when the person has changed a skill, here or in another window. */
export const ownSkills = createSignal();
kept.onChange((key) => key.startsWith(prefix) && ownSkills.tell());

/** The lines that the person wrote into a skill, and those that they took out. */
interface Own {
  written: string[];
  removed: string[];
}

const keyOf = (bot: string, skill: string): string => `${prefix}${bot} ${skill}`;

function read(bot: string, skill: string): Own {
  const { written, removed } = jsonRecord(kept.getItem(keyOf(bot, skill))) ?? {};
  return { written: texts(written), removed: texts(removed) };
}

const linesOf = (text: string): Set<string> =>
  new Set(
    text
      .split("\n")
      .map((line) => line.trim())
      .filter(Boolean),
  );

const without = (lines: Iterable<string>, others: ReadonlySet<string>): string[] =>
  [...lines].filter((line) => !others.has(line));

/** The person has saved a skill. */
export function noteOwn(bot: string, skill: string, before: string, after: string): void {
  const [old, now] = [linesOf(before), linesOf(after)];
  const own = read(bot, skill);
  const written = new Set([...own.written.filter((line) => now.has(line)), ...without(now, old)]);
  const removed = new Set([...without(own.removed, now), ...without(old, now)]);
  write(kept, keyOf(bot, skill), JSON.stringify({ written: [...written], removed: [...removed] }));
  ownSkills.tell();
}

export const hasOwn = (bot: string, skill: string): boolean => kept.getItem(keyOf(bot, skill)) !== null;

/** The text lacks what the person wrote into the skill, or brings back what they took out. */
export function undoesOwn(bot: string, skill: string, text: string): boolean {
  const { written, removed } = read(bot, skill);
  const lines = linesOf(text);
  return written.some((line) => !lines.has(line)) || removed.some((line) => lines.has(line));
}

const draftedPrefix = "halvex.drafted-skills.";
ofGateway(() => removeUnder(kept, draftedPrefix));

/**
 * How the skills stand by now that a Bot's drafts would replace. What is otherwise than when a draft was first seen here
 * is what the person has changed on another device.
 */
export function noteElsewhere(
  bot: string,
  drafts: readonly { id: string; skill: string; content: string }[],
): void {
  const seen = jsonRecord(kept.getItem(draftedPrefix + bot)) ?? {};
  for (const { id, skill, content } of drafts) {
    const before = seen[id];
    if (typeof before === "string" && before !== content) noteOwn(bot, skill, before, content);
  }
  const now = Object.fromEntries(drafts.map(({ id, content }) => [id, content]));
  if (drafts.length > 0) write(kept, draftedPrefix + bot, JSON.stringify(now));
  else forgetDrafted(bot);
}

/** One of the drafts has changed its skill. */
export const forgetDrafted = (bot: string): void => kept.removeItem(draftedPrefix + bot);

/** They have agreed to a text in which it is undone. */
export const forgetOwn = (bot: string, skill: string): void => kept.removeItem(keyOf(bot, skill));

/** Has the Bot write a draft in which both are. */
export const mergeText = (skill: string): string =>
  `技能「${skill}」我后来改过。把你草稿里的新内容并进现在的版本，保留我改的地方，再存成草稿给我确认`;
