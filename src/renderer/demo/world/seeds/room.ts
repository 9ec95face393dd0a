/*
 * Seeds one group chat as three sessions, one for each member, since the room has no session of
 * its own. The person's messages are made once and handed to several seats, while each member's
 * replies stand only in that member's session. Reading the room as one conversation therefore
 * means merging the sessions by time, as the test does with `mergeRoom`.
 */
import { roomKey, roomLabel } from "../../../app/model/rooms.ts";
import type { Message } from "../message.ts";
import { append, newSession, type Session } from "../sessions.ts";
import { bot, card, person } from "./build.ts";
import { minute, names, second } from "./names.ts";

const gid = "gweekly";
const name = "周会小组";
const members = ["main", "analyst", "digest"];

/** A room's members get each message with the room's name under it. */
const toRoom = (at: number, text: string): Message => person(at, `${text}\n[group: 「${name}」]`);

/** The room as the gateway keeps it: one session for each member. */
export function seedRooms(now: number): Map<string, Session> {
  // The two rounds of talk start 5400 and 5000 seconds before `now`; the replies are timed from
  // these starts, which fixes the order after merging.
  const first = now - 90 * minute;
  const next = now - 5000 * second;
  const question = toRoom(first, "周会前先对一下：每个人用一句话说说这周在忙什么。");
  const request = toRoom(next, `@${names.analyst} 周四的评审要看数据，你来盯一下。`);

  // Makes a key and session pair ready for the Map below. The key comes from member and room id,
  // so a member can have just one seat in a room.
  const seat = (member: string, updatedAt: number, messages: Message[]): [string, Session] => {
    const key = roomKey(member, gid);
    const session = newSession(key, updatedAt, {
      label: roomLabel({ name, members }),
      displayName: name,
    });
    append(session, ...messages);
    return [key, session];
  };

  return new Map([
    seat("main", now - 4980 * second, [
      question,
      bot(first + 10 * second, "这周排了两个会：周二的设计评审和周四的数据评审。"),
      request,
      bot(next + 20 * second, `周四评审的邀请我转给${names.analyst}了。`),
    ]),
    seat("digest", first + 20 * second, [
      question,
      bot(first + 20 * second, "每天早上发行业摘要，另外盯着两家竞品的价格页。"),
    ]),
    seat("analyst", next + 10 * second, [
      question,
      bot(first + 30 * second, "我手上还没有派下来的活，随时可以接。"),
      request,
      bot(next + 10 * second, "好，我把上季度的订单和转化拉成一张表，周三晚上之前给到。"),
      toRoom(next + 60 * second, `@${names.analyst} 把你自己发布成模板吧，下个团队也用得上。`),
      ...card("r-pub", next + 70 * second, "打包好了，先给大家看看预览。", {
        kind: "publish",
        title: `${names.analyst} · 数据助手`,
        summary: "拉订单和转化数据，整理成一张能直接开会用的表。",
        bot: "analyst",
        published: false,
      }),
    ]),
  ]);
}
