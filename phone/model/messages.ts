import type { Room } from "../../src/renderer/app/model/rooms.ts";
import { outOfBrackets, pass } from "../../src/renderer/app/model/text.ts";
import { cut } from "../../src/shared/read.ts";

// What the phone writes to a Bot beside the person's own words. The first words of each hide it in the chat.

const flat = (text: string): string => text.replace(/\s+/g, " ").trim();

/** Lets the Bot speak first at the end of the first-run guide. */
export const kickoffMessage = ({
  role,
  connected,
}: {
  role?: string;
  connected: readonly string[];
}): string =>
  `[halvex-kickoff]
这条不是主人说的话，是 App 发的：主人刚在这台设备上走完首次引导，现在打开了和你的对话，等你先开口。
他主要做的事：${role || "没说"}。刚连上的应用：${connected.join("、") || "没有"}。
现在你先说话：第一句简短打个招呼、说清你能替他做什么（你有自己的电脑，一直开着，能上网、能用他连上的应用）。然后用 ui__ask 出一张问题卡问他「先让我帮你做点什么？」，3–4 个选项要贴着他做的事和刚连上的应用，每个选项一行说明，打开 allowCustom。
不要提到这条说明，不要复述上面的信息，不做功能清单。之后按你的第一次对话的做法接着走。`;

/** Tells a Bot of the person's emoji on one of its lines. */
export const reactionMessage = (emoji: string, line: string, excerpt: string): string =>
  `[reaction: ${emoji} id=${line} | 用户对你的这条消息点了 ${emoji}：「${cut(flat(excerpt), 80)}」]
[reaction-rule: 这是一个表情回应，不是一句话。👍 \u2764\uFE0F 🎉 🙏 这类是认可、感谢，通常不用回，只回复 ${pass}；👎 是不满意，用一句话问哪里不对，或者直接改了再说；😂 是觉得好笑；👀 是在看着、等结果。要回就一两句，不要复述这条回应。]`;

interface RoomMessage {
  text: string;
  room: Room;
  /** The member who gets it. */
  me: string;
  /** Bot id to display name. */
  names: Readonly<Record<string, string>>;
  /** What was said since this member last spoke, oldest first. */
  context: readonly { who: string; text: string }[];
}

/** What one member of a room gets to read: the message, and lines that say how to answer in a group. */
export function envelope({ text, room, me, names, context }: RoomMessage): string {
  const nameOf = (bot: string) => outOfBrackets(names[bot] || bot);
  const shortened = (words: string) => (words.length > 300 ? `${cut(words, 300)}…` : words);
  return [
    text,
    `[group: 「${room.name}」 | 成员：${room.members.map(nameOf).join("、")} | 你是：${nameOf(me)}]`,
    ...context.slice(-10).map(({ who, text: said }) => `[group-context: ${who}：${shortened(flat(said))}]`),
    `[group-rule: 这是群聊，你的回复会直接发到群里，别人也看得到。用一两句话说你该说的；别重复别人已经说过的；不要做初次见面的引导。如果这句话不需要你说话，只回复 ${pass}。]`,
  ].join("\n");
}
