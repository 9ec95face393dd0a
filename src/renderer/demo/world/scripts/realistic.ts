/*
 * Plays one long run with its stages, tool calls, text and a second run id that appears and ends
 * on the way. Nearly all times are counted from `began`, so one number moves the whole sequence
 * and leaves the gaps as they are. Some events go through the reply, while those about the second
 * message are emitted on the realm directly, since that message has no run of its own here.
 */
import { textPart, toolCall } from "../message.ts";
import { type Script, said, tellSession } from "../runs.ts";

const opening = "我先查一下东京的天气，再搜今天的科技新闻。";

const result = `东京多云，14°。

1. 两款地图应用上线了室内导航，先覆盖四十个车站。
2. 一家协作软件把免费历史延长到一年。`;

const status = { text: "查东京天气和今天的科技新闻" };
const search = { query: "科技新闻" };

/** The order of a real gateway's events, with a second message that steers the run on its way. */
export const realistic =
  (text: string): Script =>
  (reply) => {
    const { realm, session, run } = reply;
    // Normally 800 ms; with "慢" in the message 5400 ms, which leaves the preparing stages standing
    // for five seconds.
    const began = 400 + (text.includes("慢") ? 5000 : 400);
    const steer = `steer-${run.startedAt}`;
    const [about, searching, reading] = ["rs1", "rw1", "rf1"].map((name) => `${name}-${run.startedAt}`) as [
      string,
      string,
      string,
    ];

    reply.at(400, () => {
      reply.stage("run_status", "preparing_workspace");
      reply.stage("run_status", "preparing_context");
    });
    reply.at(began, () => reply.stage("lifecycle", "start"));
    reply.at(began + 20, () => reply.stage("run_status", "starting_model"));
    reply.at(began + 3100, () => reply.stage("lifecycle", "model"));
    reply.at(began + 3110, () => reply.delta(opening));
    reply.at(began + 3140, () => reply.toolStart(about, "ui__status", status));
    // Puts the opening into the transcript along with both calls. The search is thus written 20 ms
    // before its start event, while the status call was started 10 ms before it was written.
    reply.at(began + 3150, () =>
      reply.write(
        said([
          textPart(opening),
          toolCall(about, "ui__status", status),
          toolCall(searching, "web_search", search),
        ]),
      ),
    );
    // The write above empties run.text but sends no delta; this one tells clients that the running
    // text is empty again.
    reply.at(began + 3160, () => reply.delta(""));
    reply.at(began + 3170, () => reply.toolStart(searching, "web_search", search));

    // These fields are spread last into the payload, so this list of run ids stands over whatever
    // the session's activity says. The steering id is not put into session.runs, and the next
    // sessions.changed event, at 6200 + 100 ms, no longer names it.
    reply.at(began + 5000, () =>
      tellSession(realm, session, { activeRunIds: [steer, run.id], reason: "send" }),
    );
    reply.at(began + 6200, () => reply.toolEnd(searching, "web_search"));
    reply.at(began + 6300, () => tellSession(realm, session, { reason: "agent.input.settled" }));
    // Ending the steering id by hand matters because the reply's own end speaks only for run.id.
    reply.at(began + 6310, () =>
      realm.emit({
        event: "chat",
        payload: { sessionKey: session.key, agentId: session.agentId, runId: steer, state: "final" },
      }),
    );

    reply.at(began + 9000, () => reply.stage("lifecycle", "model"));
    reply.at(began + 9020, () => reply.toolStart(reading, "web_fetch", { url: "https://news.example/tech" }));
    reply.at(began + 11_000, () => reply.toolEnd(reading, "web_fetch"));
    reply.at(began + 13_000, () => reply.stage("lifecycle", "model"));
    // Four characters every 60 ms: a text of 10 characters would go out in three bits, at 0, 60
    // and 120 ms, and `out` would be the time of the third.
    const out = reply.stream(began + 13_010, result, 4, 60);
    reply.at(out, () => reply.write(said(result)));
    reply.at(out + 1200, () => reply.stage("lifecycle", "finishing"));
    reply.end(out + 1300);
  };
