import type { SlashCommand } from "../editor/Buttons.tsx";

const most = 12;

/** What is typed after "/", while the draft is nothing else. */
export const slashOf = (draft: string): string | undefined => /^\/([\w-]*)$/.exec(draft)?.[1]?.toLowerCase();

export const beginning = (commands: readonly SlashCommand[], slash: string): SlashCommand[] =>
  commands.filter(({ name }) => name.startsWith(slash)).slice(0, most);

/** Begins a message that has the Bot use one of its skills. */
export const skillCommand = (skill: string, write: (draft: string) => void): SlashCommand => ({
  name: skill.toLowerCase().replace(/[^\w-]+/g, "-"),
  label: `用「${skill}」技能`,
  icon: "box",
  run: () => write(`用「${skill}」技能：`),
});
