import type { Host } from "../../shared/channels.ts";
import { record, records } from "../../shared/read.ts";
import { ofGateway } from "./surroundings/gateway.ts";
import { kept } from "./surroundings/kept.ts";
import { createSignal, keysOf, removeUnder, write } from "./surroundings/surroundings.ts";

// A Bot's draft of a skill takes the skill's place. What the person has changed there since it was written would go.

const prefix = "halvex.late-draft.";
ofGateway(() => removeUnder(kept, prefix));

/** Told when a draft has become late, here or in another window. */
export const lateDrafts = createSignal();
kept.onChange((key) => key.startsWith(prefix) && lateDrafts.tell());

interface Draft {
  bot: string;
  skill: string;
  id: string;
}

const keyOf = ({ bot, skill, id }: Draft): string => `${prefix}${bot} ${skill} ${id}`;

/** After the person has changed a skill: its drafts know nothing of that. */
export async function noteChanged(host: Pick<Host, "call">, bot: string, skill: string): Promise<void> {
  const { drafts } = record(await host.call("skills.workshop.list", { agentId: bot }));
  for (const { id, skillName } of records(drafts))
    if (skillName === skill && typeof id === "string") write(kept, keyOf({ bot, skill, id }), "1");
  lateDrafts.tell();
}

export const isLate = (draft: Draft): boolean => kept.getItem(keyOf(draft)) !== null;

/** Whether any draft of the skill was late; it may be gone by now. */
export const hadLate = (bot: string, skill: string): boolean =>
  keysOf(kept).some((key) => key.startsWith(keyOf({ bot, skill, id: "" })));

export const forgetLate = (draft: Draft): void => kept.removeItem(keyOf(draft));

/** Has the Bot write a draft in which both are. */
export const mergeText = (skill: string): string =>
  `技能「${skill}」我后来改过。把你草稿里的新内容并进现在的版本，保留我改的地方，再存成草稿给我确认`;
