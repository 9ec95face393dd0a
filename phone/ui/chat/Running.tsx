import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import { wordsOf } from "../../../src/renderer/app/model/running-words.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { useBot, useReady } from "../../../src/renderer/ui/kit/page.ts";
import { Walker } from "../../../src/renderer/ui/kit/Walker.tsx";
import { BotBody } from "../../../src/renderer/ui/message/BotBody.tsx";
import { doing, isWorking, type Turn } from "../../model/turn.ts";
import { useLive, useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";
import { Spoken } from "./Spoken.tsx";

const nothing: readonly ChatLine[] = [];

/** The reply in progress, apart from all that stands: a word costs the chat above nothing. */
export function Running({ chat }: { chat: string }) {
  const turn = useLive(keyOf(chat));
  const ready = useReady();
  const [asked] = useStore((state) => state.asked.find((one) => one.chat === chat)?.title);
  const [lines = nothing] = useStore((state) => state.lines[chat]);
  if (!turn && !asked) return null;
  const texts = turn ? wordsOf(turn, lines) : [];
  return (
    <>
      {texts.map((text, index) => (
        <div key={index} className={styles.words}>
          <Spoken speaker={turn?.speaker} busy>
            <BotBody text={text} />
          </Spoken>
        </div>
      ))}
      {ready && asked && (
        <p className={styles.activity} role="status">
          等你在电脑上回答：{asked}
        </p>
      )}
      {turn && isWorking(turn) && (ready ? !asked : !turn.runId) && <Activity turn={turn} />}
    </>
  );
}

/** What the Bot does right now. */
function Activity({ turn }: { turn: Turn }) {
  // Until the gateway has the message, it is the person who sends it.
  const who = useBot((turn.runId && turn.speaker) ?? "");
  return (
    <p className={styles.activity} role="status">
      <Walker size={16} label="" />
      {who && `${who.name} `}
      {doing(turn)}
    </p>
  );
}
