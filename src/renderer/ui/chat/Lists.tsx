import { useCallback, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { Named } from "../kit/acting.ts";
import styles from "./List.module.css";
import { List } from "./List.tsx";
import { type View, ViewOf } from "./view.ts";

interface Visit {
  view: View;
  bot: Bot;
}

/**
 * The list of the chat on the screen, and those of the chats that were left just now: taking a long one apart takes
 * longer than showing the next, so it happens bit by bit and out of sight.
 */
export function Lists({ view, bot }: Visit) {
  const [now, setNow] = useState<Visit>({ view, bot });
  const [left, setLeft] = useState<readonly Visit[]>([]);
  if (now.view !== view) setLeft([...left, now]);
  if (now.view !== view || now.bot !== bot) setNow({ view, bot });
  const forget = useCallback(
    (gone: View) => setLeft((all) => all.filter((visit) => visit.view !== gone)),
    [],
  );
  return (
    <div className={styles.lists}>
      {[...left, now].map((visit) => (
        <ViewOf key={visit.view.visit} value={visit.view}>
          <Named value={visit.bot.name}>
            <List bot={visit.bot} left={visit !== now} onGone={forget} />
          </Named>
        </ViewOf>
      ))}
    </div>
  );
}
