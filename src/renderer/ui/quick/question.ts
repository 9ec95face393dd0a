import { useCallback, useRef, useState } from "react";
import { wait } from "../../../shared/clock.ts";
import { messageOf } from "../../../shared/scrub.ts";
import type { Bot } from "../../app/model/bots.ts";
import { unsent as unsentBefore } from "../../app/model/lines.ts";
import { useOps } from "../../app/store/store.ts";
import { useFiles } from "./attached.ts";
import { useReturned } from "./returned.ts";

const staysMs = 650;

interface Asking {
  bot?: Bot;
  /** A message came back that was meant for this Bot. */
  onReturn(id: string): void;
  tell(problem: string): void;
}

/** What the person asks: its text and files, their way out, and back where they can't go. */
export function useQuestion({ bot, onReturn, tell }: Asking) {
  const store = useOps();
  const { host } = store;
  const [text, setText] = useState("");
  const { files, reading, add, remove, clear, putBack } = useFiles(host);
  const [sent, setSent] = useState<Bot>();
  /** Why the text that stands in the field did not go out. */
  const [unsent, setUnsent] = useState("");
  /** How often the panel has come up, or a message back. */
  const turns = useRef(0);

  /** The field stands there again. */
  const begin = useCallback(() => {
    turns.current++;
    setSent(undefined);
  }, []);

  useReturned(store, (id, { line, attachments }) => {
    begin();
    onReturn(id);
    setText((typed) => [line.text, typed].filter(Boolean).join("\n"));
    putBack(attachments);
    const error = line.send?.error;
    setUnsent(error === unsentBefore ? error : `没发出去：${error}`);
  });

  const nothing = !bot || reading || (text.trim() === "" && files.length === 0);
  const send = async (open: boolean) => {
    if (nothing) return;
    const turn = turns.current;
    setText("");
    clear();
    tell("");
    setUnsent("");
    if (open) host.quickOpen(bot.id).catch((error) => tell(`没开成：${messageOf(error)}`));
    else setSent(bot);
    await store.send(bot.id, text, { attachments: [...files] });
    if (open) return;
    await wait(store.clock, staysMs);
    // Called up again meanwhile, the panel stays.
    if (turns.current !== turn) return;
    await host.quickHide();
    setSent(undefined);
  };

  return { text, setText, files, add, remove, sent, unsent, setUnsent, nothing, begin, send };
}
