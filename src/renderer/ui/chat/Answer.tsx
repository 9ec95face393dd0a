import type { Bot } from "../../app/model/bots.ts";
import type { ChatLine } from "../../app/model/lines.ts";
import { face } from "../../app/model/live.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { plain, said } from "../../app/model/text.ts";
import { useStore } from "../../app/store/store.ts";
import { Face } from "../entry/Face.tsx";
import { useMood } from "../entry/mood.ts";
import styles from "./Answer.module.css";
import { useLive } from "./Running.tsx";

/** The last thing that the Bot has said. */
export const lastSaid = (lines: readonly ChatLine[] = []) =>
  lines.findLast((line) => line.role === "bot" && said(line.text) !== "");

/** What the Bot has said since a line of its own, or does about it; nothing until there is something. */
export function useAnswer(bot: Bot, asked: { since?: string } | undefined) {
  const turn = useLive(keyOf(bot.id));
  const [line] = useStore(({ lines }) => lastSaid(lines[bot.id]));
  if (!asked) return undefined;
  const words = turn
    ? said(turn.text) || face(turn, { now: Date.now() }).text
    : line && line.id !== asked.since && "text" in line && said(line.text);
  return words ? <Answer bot={bot} words={plain(words)} /> : undefined;
}

function Answer({ bot, words }: { bot: Bot; words: string }) {
  return (
    <div className={styles.answer}>
      <Face bot={bot} size={20} mood={useMood(bot.id)} />
      <p>{words}</p>
    </div>
  );
}
