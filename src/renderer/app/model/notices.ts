import { cut } from "../../../shared/read.ts";

// Messages that the application writes to a Bot. Their first words hide them in the chat: see reading.ts.

const reactionRule =
  "[reaction-rule: This is an emoji reaction, not a sentence. 👍 \u2764\uFE0F 🎉 🙏 👌 😂 and similar mean approval, thanks or amusement and need no reply: answer only [[pass]]. 👀 means they are waiting for the result: answer only [[pass]]. 👎 means that message was wrong or not what they wanted: don't ask, redo or correct it right away and say in one short sentence what you changed; ask one short question only if you really can't tell what is wrong. Reply in the user's language and do not restate the reaction.]";

/** Tells a Bot of the person's emoji on one of its lines. The id is the one that the Bot's session knows. */
export function reactionMessage(emoji: string, id: string, excerpt: string): string {
  const words = cut(excerpt.replace(/\s+/g, " ").trim(), 80);
  return `[reaction: ${emoji} id=${id} | the user reacted ${emoji} to this message of yours: "${words}"]\n${reactionRule}`;
}

/** Lets the Bot speak first at the end of the first-run guide. */
export const kickoffMessage = ({
  role,
  connected,
}: {
  role?: string;
  connected: readonly string[];
}): string =>
  `[halvex-kickoff]
This message comes from the App, not from your owner. They just finished first-run onboarding on this device and opened your chat; they are waiting for you to speak first.
What they mainly do: ${role || "not stated"}. Apps they just connected: ${connected.join(", ") || "none"}.
Speak first, in the user's language (Chinese unless they write otherwise): one short greeting that says what you can do for them (you have your own always-on computer, can browse the web and use the apps they connected). Then call ui__ask asking 「先让我帮你做点什么？」 with 3-4 options tailored to what they do and the apps they connected, each with a one-line description, allowCustom on.
Do not mention this note, do not repeat the facts above, no feature lists. After that, continue the way your first-conversation guidance says.`;

/** Lets the Bot save what it still needs before its conversation is cleared. */
export const handoverMessage = `[halvex-event]
The user is starting a new conversation with you: this conversation's history will be cleared right after your reply. Your memory files, workspace files, scheduled tasks and settings stay.
Before that, save what you will still need: lasting facts about the user to USER.md, and to MEMORY.md a short handoff of ongoing work (open tasks and promises, decisions made, where the files are, what the user is waiting for). Skip anything already saved and keep it short.
This is a platform notice, not something the user said, and the user can't see it. When done, make your whole reply exactly [[pass]].`;
