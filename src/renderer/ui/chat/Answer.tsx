import type { Bot } from "../../app/model/bots.ts";
import { classifyFault } from "../../app/model/faults.ts";
import { type ChatLine, isUnsent, keyOfLine, type UserLine } from "../../app/model/lines.ts";
import { face } from "../../app/model/live.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { wordsOf } from "../../app/model/telling.ts";
import { plain, said } from "../../app/model/text.ts";
import { useStore } from "../../app/store/store.ts";
import { Face } from "../entry/Face.tsx";
import { useMood } from "../entry/mood.ts";
import { WordButton } from "../kit/Button.tsx";
import { SendNote } from "../message/SendNote.tsx";
import styles from "./Answer.module.css";
import { useLive } from "./Running.tsx";

/** Where the talk stood as the person asked something. */
export interface Asked {
  since?: string;
}

export const asOf = (lines: readonly ChatLine[] = []): Asked => {
  const last = lines.at(-1);
  return { since: last && keyOfLine(last) };
};

/** What came after that: the newest line that says something, and the person's last message while it doesn't get on. */
export function newsSince(lines: readonly ChatLine[], { since }: Asked) {
  let news: ChatLine | undefined;
  for (let at = lines.length - 1; at >= 0 && keyOfLine(lines[at]!) !== since; at--) {
    const line = lines[at]!;
    if (line.role === "user") return { news, asked: true, stuck: !news && isUnsent(line) ? line : undefined };
    if (!news && wordsOf(line)) news = line;
  }
  return { news, asked: false };
}

interface AnswerProps {
  bot: Bot;
  /** Nothing is told before that. */
  asked?: Asked;
  /** A thread in which it was asked. */
  thread?: string;
  /** Nothing else in sight stops the reply. */
  stops?: boolean;
  /** Leads to that line, or else to the end of the talk. */
  onOpen(line?: string): void;
}

/** What comes of something that was asked from where the talk can't be seen: the answer, or why there is none. */
export function useAnswer({ bot, asked, thread, stops = false, onOpen }: AnswerProps) {
  const turn = useLive(asked && (thread ?? keyOf(bot.id)));
  const [{ lines = [], failure, fault }] = useStore((state) => ({
    lines: thread === undefined ? state.lines[bot.id] : state.threadLines[thread],
    failure: state.failures[thread ?? bot.id],
    fault: state.faults[thread ?? bot.id],
  }));
  if (!asked) return undefined;
  const { news, stuck, asked: waiting } = newsSince(lines, asked);
  const waits = stuck && (stuck.send?.state !== "sending" || stuck.send.offlineAt !== undefined);
  const words = waits
    ? stuck.text
    : turn
      ? said(turn.text) || face(turn, { now: Date.now() }).text
      : fault ||
        (news
          ? news.role === "bot" && said(news.text)
            ? said(news.text)
            : wordsOf(news)
          : waiting && failure && classifyFault(failure.raw, failure.reason).text);
  if (!words) return undefined;
  return (
    <Answer
      bot={bot}
      words={plain(words)}
      stuck={waits ? stuck : undefined}
      thread={thread}
      stops={stops && turn !== undefined}
      onOpen={() => onOpen(turn ? undefined : news?.id)}
    />
  );
}

interface StripProps extends Pick<AnswerProps, "bot" | "thread" | "stops"> {
  words: string;
  stuck?: UserLine;
  onOpen(): void;
}

function Answer({ bot, words, stuck, thread, stops, onOpen }: StripProps) {
  const [, store] = useStore(() => 0);
  return (
    <div className={styles.answer}>
      <Face bot={bot} size={20} mood={useMood(bot.id)} />
      <div>
        <button type="button" className={styles.words} title="在对话里看" onClick={onOpen}>
          {words}
        </button>
        {stops && (
          <WordButton onClick={() => (thread === undefined ? store.stop(bot.id) : store.stopThread(thread))}>
            停下
          </WordButton>
        )}
        {stuck?.send && (
          <SendNote
            send={stuck.send}
            onResend={() =>
              thread === undefined ? store.resend(bot.id, stuck.id) : store.resendInThread(thread, stuck)
            }
            onDiscard={() =>
              thread === undefined ? store.discard(bot.id, stuck.id) : store.discardInThread(thread, stuck.id)
            }
          />
        )}
      </div>
    </div>
  );
}
