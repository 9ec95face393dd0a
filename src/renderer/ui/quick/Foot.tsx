import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { systemKeys } from "../kit/keyboard.ts";
import styles from "./QuickChat.module.css";
import { isLinked } from "./question.ts";

interface FootProps {
  problem: string;
  bot?: Bot;
  /** There are others to ask. */
  several: boolean;
  /** Enter sends the question. */
  sends: boolean;
}

/** Who is asked or what went wrong, and the keys. */
export function Foot({ problem, bot, several, sends }: FootProps) {
  const [ready] = useStore(isLinked);
  return (
    <footer className={styles.foot}>
      {problem ? (
        <span className={styles.problem} role="alert">
          {problem}
        </span>
      ) : (
        <span className={styles.who}>
          {bot && !ready ? "还没连上，发出去会排队" : bot && `${bot.name}${several ? " · Tab 换 Bot" : ""}`}
        </span>
      )}
      <span className={styles.keys}>{systemKeys(`${sends ? "↩ 发送 · ⌘↩ 发送并打开 · " : ""}esc 收起`)}</span>
    </footer>
  );
}
