/*
 * Decides what one member of a group chat does with a message: answer a reaction, pass, or speak.
 * Every member weighs the message by itself, with the seat found by its agent id, and speaks when
 * it is addressed, named, or when the subject is its own. Staying silent still writes `pass` and
 * ends the run, so the next one in line can begin.
 */
import { pass } from "../../../app/model/text.ts";
import { type Script, said } from "../runs.ts";
import { names } from "../seeds/names.ts";

const addressed =
  /\[group-turn: (The user @-mentioned you|The user replied to your message|.*handed this over to you)/;

/** A phone tells each member who it is, and leaves the names in the text. */
function isNamed(text: string, message: string): boolean {
  const me = /^\[group: .*你是：(.+)\]$/m.exec(message)?.[1];
  return me !== undefined && text.includes(`@${me}`);
}

interface Seat {
  /** How long the member thinks before it speaks. */
  pause: number;
  concerns(text: string): boolean;
  line(text: string, message: string): string;
}

const seats: Record<string, Seat> = {
  main: {
    pause: 2200,
    // Takes up every subject, so a message that concerns nobody else still gets an answer from
    // this seat.
    concerns: () => true,
    line: (text, message) =>
      message.includes("[group-handoff: ")
        ? `周四的评审定在下午三点，邀请都发出去了，${names.analyst}照这个时间准备就行。`
        : `我先接一下：「${text}」我记下了，会排进这周的日程里。`,
  },
  analyst: {
    pause: 4200,
    concerns: (text) => /数据|表|报表|转化|订单/.test(text),
    // A request with "排" is answered with a mention of the other member, leaving the date of the
    // meeting to it.
    line: (text) =>
      text.includes("排")
        ? `表周三晚上能好。@${names.main} 周四评审的时间你来定一下？`
        : `数据这块我来，「${text}」需要的表我今晚整理好发到群里。`,
  },
  digest: {
    pause: 3200,
    concerns: (text) => /摘要|竞品|新闻|行业/.test(text),
    line: (text) => `摘要这边我来盯：「${text}」相关的新消息我明早一起发。`,
  },
};

const guest: Seat = {
  pause: 2500,
  // An agent without a seat speaks only when addressed or named.
  concerns: () => false,
  line: (text) => `收到：「${text}」。`,
};

/** What one member of a room says to a message: often nothing. */
export const roomReply =
  (message: string): Script =>
  (reply) => {
    // Skips the quoted line of a reply, so that words in the quote do not count as the message's
    // subject.
    const text = message.split("\n").find((line) => !line.startsWith("[回复：")) ?? "";
    const seat = seats[reply.session.agentId] ?? guest;

    if (text.startsWith("[reaction:")) {
      const answer = text.includes("👎") ? "哪里不合适？跟我说，我来改。" : pass;
      reply.at(900, () => reply.write(said(answer)));
      reply.end(900);
      return;
    }
    // With nobody addressed or named, "订单怎么样" is answered by main and analyst, while digest and
    // guests pass.
    if (!addressed.test(message) && !isNamed(text, message) && !seat.concerns(text)) {
      reply.at(seat.pause, () => reply.write(said(pass)));
      reply.end(seat.pause);
      return;
    }
    const answer = seat.line(text, message);
    const out = reply.stream(seat.pause, answer, 5);
    reply.at(out, () => reply.write(said(answer)));
    reply.end(out + 100);
  };
