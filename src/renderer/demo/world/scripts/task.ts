/*
 * Moves a long job out of the chat and brings its outcome back. The first script opens a child
 * session, starts `work` there and ends at once, which leaves the chat free. When the work ends,
 * it starts `report` as a new run in the parent session. Later messages in the child thread are
 * answered by `followUp`.
 */
import { textPart, toolCall, toolResult } from "../message.ts";
import type { Realm } from "../realm.ts";
import { type Script, said, start, tellSession } from "../runs.ts";
import { append, openSession, type Session } from "../sessions.ts";

const label = "比较三家航空的往返票价";

const brief = `查全日空、日航和春秋航空 12 月 19 日从东京飞上海、12 月 23 日飞回的最低往返票价，整理成对比表，并标出各家的免费行李额。`;

const findings = `三家查完了：

| 航空公司 | 往返票价 | 免费行李 |
| --- | --- | --- |
| 春秋航空 | ¥31,800 | 只有 7 kg 手提 |
| 日航 | ¥52,400 | 2 × 23 kg |
| 全日空 | ¥54,900 | 2 × 23 kg |

最便宜的是春秋航空，加一件托运行李后是 ¥38,600。`;

const summary = `机票查好了：最便宜的是春秋航空，往返 ¥31,800，不含托运行李；想带行李，日航 ¥52,400 更省心。完整的对比表在「${label}」里。`;

/** Hands the work to a thread of its own and reports back when it is done. */
export const spawnTask: Script = (reply) => {
  const { realm, session } = reply;
  reply.at(900, () => {
    const childSessionKey = `agent:${session.agentId}:dashboard:${realm.uuid()}`;
    const id = `spawn-${realm.clock.now()}`;
    reply.write(
      said([
        textPart("这个要查一会儿，我放到后台去做，查完告诉你。你可以接着聊别的。"),
        toolCall(id, "sessions_spawn", { task: brief, label, visible: true }),
      ]),
      toolResult(id, { status: "accepted", childSessionKey, label }),
    );
    // The session has to exist and hold the brief before the work starts. The "create" event goes
    // out last, when the run is already in line, so it tells of the thread as running.
    const task = openSession(realm, childSessionKey, { label, parentSessionKey: session.key });
    // `append` adds the brief without the session.message event that `tell` would emit.
    append(task, { role: "user", content: brief, timestamp: realm.clock.now() });
    start(realm, task, work(realm, session));
    tellSession(realm, task, { reason: "create" });
  });
  reply.end(900);
};

const work =
  (realm: Realm, parent: Session): Script =>
  (reply) => {
    reply.at(800, () => reply.toolStart("t1", "web_search", { query: "东京 上海 往返 12月19日 最低票价" }));
    reply.at(2600, () => reply.toolEnd("t1", "web_search"));
    reply.at(2700, () => reply.toolStart("t2", "web_fetch", { url: "https://www.ana.co.jp/" }));
    reply.at(5200, () => reply.toolEnd("t2", "web_fetch"));
    const out = reply.stream(5800, findings);
    reply.at(out, () => reply.write(said(findings)));
    // The callback runs after the run has left the session, so the update says "done" unless
    // another run waits there. If the work is aborted, its steps are dropped, the callback with
    // them, and the parent gets no report.
    reply.end(out + 100, () => {
      tellSession(realm, reply.session, { reason: "update" });
      // If the parent is busy with another reply, the report waits its turn behind it.
      start(realm, parent, report);
    });
  };

const report: Script = (reply) => {
  const out = reply.stream(1200, summary);
  reply.at(out, () => reply.write(said(summary)));
  reply.end(out + 100);
};

/** A further word in a task's thread. */
export const followUp =
  (text: string): Script =>
  (reply) => {
    const answer = `「${text.slice(0, 30)}」记下了，我按这个再查一遍，有变化就更新上面的表。`;
    const out = reply.stream(1200, answer);
    reply.at(out, () => reply.write(said(answer)));
    // The longest quote, 30 characters, makes an answer of 56, which is ten bits and is out at
    // 1560 ms; the run therefore lasts the full 2500 ms.
    reply.end(Math.max(2500, out + 100));
  };
