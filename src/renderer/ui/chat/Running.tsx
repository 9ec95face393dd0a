import { useMemo } from "react";
import type { ChatLine } from "../../app/model/lines.ts";
import type { Look } from "../../app/model/looks.ts";
import { keyOf } from "../../app/store/keys.ts";
import { pageStore, useSelected } from "../../app/store/store.ts";
import type { Roster } from "../entry/roster.ts";
import { BotBody } from "../message/BotBody.tsx";
import { Linger } from "../message/Linger.tsx";
import { Activity } from "./Activity.tsx";
import styles from "./Running.module.css";
import { useView } from "./view.ts";
import { wordsOf } from "./words.ts";

/** Tells of changes once per frame, however many words have come. */
function byFrame(listener: () => void): () => void {
  let frame: number | undefined;
  const end = pageStore().subscribe(() => {
    frame ??= requestAnimationFrame(() => {
      frame = undefined;
      listener();
    });
  });
  return () => {
    end();
    if (frame !== undefined) cancelAnimationFrame(frame);
  };
}

export interface RunningProps {
  lines: readonly ChatLine[];
  look: Look;
  bots: Roster;
  /** Approvals wait for the person. */
  waiting: boolean;
}

/** The reply in progress, apart from all that stands: a word costs the chat above nothing. */
export function Running({ lines, look, bots, waiting }: RunningProps) {
  const { chat } = useView();
  const turn = useSelected(byFrame, ({ live }) => live[keyOf(chat)]);
  const last = lines.at(-1);
  const gap = !last ? 0 : last.role !== "bot" ? 16 : last.speaker === undefined ? 4 : 12;
  const workers = useMemo(() => turn?.workers?.map((id) => bots.get(id)?.name ?? id), [turn?.workers, bots]);
  return (
    <>
      {turn &&
        wordsOf(turn, lines).map((text, index) => (
          <div key={index} style={{ marginTop: index === 0 ? gap : 4 }}>
            <BotBody text={text} />
          </div>
        ))}
      <Linger key={chat} show={turn !== undefined}>
        {turn && (
          <div className={styles.activity}>
            <Activity
              turn={turn}
              workers={workers}
              look={look}
              mood={waiting ? "waiting" : undefined}
              waiting={waiting}
            />
          </div>
        )}
      </Linger>
    </>
  );
}
