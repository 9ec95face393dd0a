import { useCallback, useRef, useState } from "react";
import { wait } from "../../../shared/clock.ts";
import { string } from "../../../shared/read.ts";
import type { Attachment } from "../../app/model/attachments.ts";
import type { Bot } from "../../app/model/bots.ts";
import { refusalOf } from "../../app/model/faults.ts";
import { type SendState, unsent as unsentBefore } from "../../app/model/lines.ts";
import type { Store } from "../../app/store/ops.ts";
import type { StoreState } from "../../app/store/state.ts";
import { useOps } from "../../app/store/store.ts";
import type { Acting } from "../kit/acting.ts";
import { useWords } from "../kit/words.ts";
import { useFiles } from "./attached.ts";
import { useReturned } from "./returned.ts";

const staysMs = 650;

interface Asking {
  bot?: Bot;
  /** A message came back that was meant for this Bot. */
  onReturn(id: string): void;
  acting: Acting;
}

/** What the person writes into the panel. */
export const useQuestionText = () => useWords("quick question", "", string);

interface Sent {
  bot: Bot;
  /** The gateway did not take it yet, and is asked again. */
  again?: true;
  /** It waits for the link. */
  later?: boolean;
}

/** What the person asks: its text and files, their way out, and back where they can't go. */
export function useQuestion({ bot, onReturn, acting: { beside, tell } }: Asking) {
  const store = useOps();
  const { host } = store;
  const [text, setText] = useQuestionText();
  const { files, coming, add, remove, release, putBack } = useFiles(host);
  const [sent, setSent] = useState<Sent>();
  /** Why the text that stands in the field did not go out. */
  const [unsent, setUnsent] = useState("");
  /** How often the panel has come up, or a message back, or another question was begun. */
  const turns = useRef(0);

  /** The field stands there again. */
  const begin = useCallback(() => {
    turns.current++;
    setSent(undefined);
  }, []);

  const comeBack = (words: string, attachments: readonly Attachment[], why = "") => {
    begin();
    setText((typed) => [words, typed].filter(Boolean).join("\n"));
    putBack(attachments);
    setUnsent(why);
  };

  useReturned(store, (id, { line, attachments }) => {
    onReturn(id);
    const { error = "" } = line.send ?? {};
    const why = error === unsentBefore ? error : ["没发出去", refusalOf(error)].filter(Boolean).join("：");
    comeBack(line.text, attachments, why);
    // Whoever has put the panel away waits for an answer.
    if (!store.view.focused()) tellElsewhere(store, id, why);
  });

  /** Sends what is typed, or what is being said there, with the files. */
  const send = async (open: boolean, typed: string, said?: Promise<string>) => {
    if (!bot) return;
    const turn = turns.current;
    const held = files;
    const read = release();
    setText("");
    tell();
    setUnsent("");
    if (open) void beside(() => host.quickOpen(bot.id), undefined, "没开成");
    else setSent({ bot, later: !isLinked(store.snapshot()) });
    const whole = await Promise.all([said, read]).catch((error) => {
      comeBack(typed, held);
      void beside(() => Promise.reject(error));
    });
    if (!whole) return;
    const [words = typed, attachments] = whole;
    const sending = store.send(bot.id, words, { attachments: [...attachments] });
    const line = store.snapshot().lines[bot.id]?.at(-1)?.id;
    await sending;
    if (open) return;
    if (isOnWay(store, bot.id, line)) {
      const say = (more: Partial<Sent>) => turns.current === turn && setSent({ bot, ...more });
      say({ again: true });
      await arrives(store, bot.id, line);
      say({ later: sendOf(store, bot.id, line)?.state === "queued" });
    }
    await wait(store.clock, staysMs);
    // Called up again meanwhile, the panel stays.
    if (turns.current !== turn) return;
    await host.quickHide();
    setSent(undefined);
  };

  return { text, setText, files, coming, add, remove, sent, unsent, setUnsent, begin, send };
}

/** Else what is sent waits. */
export const isLinked = ({ link: { phase } }: Pick<StoreState, "link">): boolean =>
  phase === "ready" || phase === "resting";

function sendOf({ snapshot }: Store, chat: string, id?: string): SendState | undefined {
  const line = snapshot().lines[chat]?.findLast((line) => line.id === id);
  return line?.role === "user" ? line.send : undefined;
}

/** The gateway is still being asked to take the message. */
function isOnWay(store: Store, chat: string, id?: string): boolean {
  const send = sendOf(store, chat, id);
  return send?.state === "sending" && Number.isFinite(send.since);
}

/** Settles once a message is on its way no more: it has arrived, waits for a connection, or came back. */
const arrives = (store: Store, chat: string, id?: string): Promise<void> =>
  new Promise((done) => {
    const end = store.subscribe(() => {
      if (isOnWay(store, chat, id)) return;
      end();
      done();
    });
  });

function tellElsewhere({ view, host, snapshot }: Store, chat: string, why: string): void {
  if (view.mayNotify() !== "granted") return;
  const name = snapshot().bots.find(({ id }) => id === chat)?.name ?? "Halvex Bot";
  view.notify(name, `${why}。问题还在快速对话里`, () => void host.quickOpen(chat).catch(() => {}));
}
