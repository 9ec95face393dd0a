/*
 * Picks the script that answers a message. The kind of chat and the markers at the head of the
 * message are checked first, then whether the session is a task's thread, then the trigger table,
 * and an echo takes whatever is left. Choosing has no effect on the session: the script is a
 * function that puts its steps in line only when its run begins.
 */
import { cleanUser } from "../../../app/model/text.ts";
import type { Realm } from "../realm.ts";
import type { Script } from "../runs.ts";
import type { Session } from "../sessions.ts";
import { tidyDownloads } from "./downloads.ts";
import { failing } from "./failing.ts";
import { publishPage } from "./page.ts";
import { realistic } from "./realistic.ts";
import { research } from "./research.ts";
import { roomReply } from "./room.ts";
import { echo, greet, notice, onReaction, thanked } from "./small-talk.ts";
import { followUp, spawnTask } from "./task.ts";

/** The words that call up a script; the first that occur win. */
const triggers: [words: RegExp, script: (text: string) => Script][] = [
  [/模拟出错/, failing],
  [/谢谢|好的|贴个表情|收到/, () => thanked],
  [/后台|慢慢查|异步/, () => spawnTask],
  [/发布网页|改一下网页/, publishPage],
  [/整理下载/, () => tidyDownloads],
  [/对比|调研|长任务/, research],
  [/实测|真实顺序/, realistic],
];

/** How the Bot answers a message. */
export function scriptFor(realm: Realm, session: Session, message: string): Script {
  if (session.key.includes(":group-")) return roomReply(message);
  const reaction = /^\[reaction: (\S+)/.exec(message)?.[1];
  if (reaction) return onReaction(reaction);
  if (/^\s*\[halvex-event\]/.test(message)) return notice;
  if (/^\s*\[halvex-kickoff\]/.test(message)) return greet;

  const text = cleanUser(message).text || "你发来的文件";
  // This comes before the triggers, so a word such as "调研" in a task's thread leads to a follow-up
  // and does not start new research.
  if (session.parentSessionKey && !session.category) return followUp(text);
  // The order of the table decides between several matches: "好的，整理下载" meets the second row first
  // and is only thanked.
  const script = triggers.find(([words]) => words.test(text))?.[1](text);
  // Without anybody to ask, nothing on the person's computer can be touched.
  return script && !(script === tidyDownloads && !realm.ask) ? script : echo(text);
}
