/*
 * Takes one room's session through creating, searching, renaming, sending and deleting, and logs
 * what the gateway replies to each. A failed step yields an empty record, so later reads find
 * nothing instead of throwing. Finding the Bot comes before the steps, and a failure there ends
 * the check.
 */
import { randomUUID } from "node:crypto";
import { roomKey, roomLabel } from "../../renderer/app/model/rooms.ts";
import { wait } from "../../shared/clock.ts";
import { list, record, records, string } from "../../shared/read.ts";
import { messageOf } from "../net/error-texts.ts";
import { ownRooms } from "./leftovers.ts";
import { defaultBot, json, logger, type Tools } from "./tools.ts";

/** What the gateway keeps of a room's session: each step goes on where the one before failed. */
export async function groupcheck({ call, clock, log }: Tools): Promise<void> {
  const say = logger(log, "groupcheck", 600);
  const agentId = await defaultBot(call);
  // Taken from the clock, so that this run's session can be told from those of other runs.
  const gid = `t${clock.now().toString(36)}`;
  const key = roomKey(agentId, gid);
  const chat = { sessionKey: key, agentId };
  const displayName = ownRooms.session;
  const label = roomLabel({ name: displayName, members: [agentId] });

  async function step(name: string, asked: Promise<unknown>) {
    try {
      const reply = await asked;
      say(name, "ok", reply);
      return record(reply);
    } catch (error) {
      say(name, "failed", messageOf(error));
      return record(null);
    }
  }
  const said = (messages: unknown, most: number) =>
    records(messages).map(({ role, content }) => ({ role, text: json(content, most) }));

  await step("create", call("sessions.create", { key, agentId, label, displayName }));
  const { sessions } = await step(
    "list search",
    call("sessions.list", { search: "halvex-group", limit: 50 }),
  );
  // The search may also bring up other rooms; only a key with this run's gid counts.
  const found = records(sessions).filter((session) => string(session.key).includes(gid));
  say(
    "found",
    found.map((one) => ({
      key: one.key,
      label: one.label,
      displayName: one.displayName,
      keys: Object.keys(one),
    })),
  );
  await step("list label", call("sessions.list", { label, limit: 5 }));
  await step("history", call("chat.history", { ...chat, limit: 5 }));
  // Turns 自检群 into 自检群2 within the label. Both names are in ownRooms, so clearLeftovers recognises
  // an interrupted run before and after this step.
  await step("patch", call("sessions.patch", { key, label: label.replace(displayName, ownRooms.renamed) }));
  const message = `自检：请只回复「收到」两个字。\n[group: ${displayName} | you: 小助手]`;
  await step("send", call("chat.send", { ...chat, message, idempotencyKey: randomUUID() }));
  // A fixed wait, not one for the end of the run: an answer that takes longer than 25 seconds is
  // missing from the history read next.
  await wait(clock, 25_000);
  const after = await step("history after", call("chat.history", { ...chat, limit: 5 }));
  say("messages", said(after.messages, 80));
  // Read to show whether the room's message also turned up in the Bot's main chat.
  const main = { sessionKey: `agent:${agentId}:main`, agentId, limit: 2 };
  const untouched = await step("main untouched", call("chat.history", main));
  say(
    "main last",
    list(untouched.messages).map((one) => json(record(one).content, 60)),
  );
  await step("delete", call("sessions.delete", { key, deleteTranscript: true }));
}
