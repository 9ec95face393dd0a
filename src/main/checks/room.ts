/*
 * Puts two messages to a room of Bots and logs each reply, its delay and the merged chat. Each Bot
 * has its own session under the shared gid, so it learns what the others said through the context
 * sent along with the next message. The second message must therefore wait for the first round to
 * end.
 */
import { envelope, mergeRoom, newGid, roomKey, roomLabel } from "../../renderer/app/model/rooms.ts";
import { pass } from "../../renderer/app/model/text.ts";
import { cut, record, records, string } from "../../shared/read.ts";
import { askBot, cleaned, lastAnswer, readChat } from "./chat.ts";
import { ownRooms } from "./leftovers.ts";
import { logger, type Tools } from "./tools.ts";

const displayName = ownRooms.talk;
const limit = 20;

/** How two Bots share a room: who answers what, after how long, and what the person would read. */
export async function roomcheck(tools: Tools): Promise<void> {
  const { call, clock, environment, log } = tools;
  const say = logger(log, "roomcheck", 500);
  // Falls back from the identity's name to the plain name and then to the id.
  const names: Record<string, string> = {};
  for (const { id, name, identity } of records(record(await call("agents.list")).agents, 2))
    names[string(id)] = string(record(identity).name) || string(name) || string(id);
  const members = Object.keys(names);
  const room = { gid: newGid(clock.now()), name: displayName, members };
  say("members", names);

  const chatOf = (member: string) => ({ sessionKey: roomKey(member, room.gid), agentId: member, limit });
  const context: { who: string; text: string }[] = [];

  async function put(text: string): Promise<void> {
    const began = clock.now();
    // Copied so that replies pushed during this round stay out of it: the first round starts with
    // an empty context, the second with the replies of the first.
    const before = [...context];
    await Promise.all(
      members.map(async (me) => {
        const message = envelope({ text, room, me, names, context: before, address: "open" });
        const { lines } = await askBot(tools, { ...chatOf(me), message, most: 180_000 });
        const reply = lastAnswer(lines)?.text.trim() ?? "";
        const who = names[me] ?? me;
        // Counted from the start of the round and rounded: 4400 ms reads as 4s.
        const seconds = Math.round((clock.now() - began) / 1000);
        say("reply", cut(text, 12), who, `${seconds}s`, reply || "(none)");
        // An empty reply or a pass is logged but not handed on. The others are kept in the order
        // they arrive.
        if (reply && reply !== pass) context.push({ who, text: reply });
      }),
    );
  }

  // Worked out before any session exists, so that clean-up covers them all even if creating one
  // fails midway.
  const keys = members.map((member) => roomKey(member, room.gid));
  await cleaned(tools, say, keys, async () => {
    for (const agentId of members)
      await call("sessions.create", {
        key: roomKey(agentId, room.gid),
        agentId,
        label: roomLabel(room),
        displayName,
      });
    await put(
      environment.HALVEX_ROOM_TEXT ?? "我们下周要办一个小型读书会，你们各自用一句话说说能帮上什么忙。",
    );
    await put("周末想带孩子去郊外玩一天，孩子有点咳嗽，要注意什么？");
    // Read again after both rounds, at most 20 messages for each Bot, and merged into the one chat
    // that the person would see.
    const parts = await Promise.all(
      members.map(async (member) => ({ member, lines: (await readChat(tools, chatOf(member))).lines })),
    );
    const shown = mergeRoom(parts).map((line) => {
      if (line.role === "user") return `用户：${line.text}`;
      return line.role === "bot" ? `${names[line.speaker ?? ""]}：${cut(line.text, 80)}` : line.role;
    });
    say("merged", shown);
  });
}
