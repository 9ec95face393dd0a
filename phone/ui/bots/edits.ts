import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { Look } from "../../../src/renderer/app/model/looks.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { useWords } from "../../../src/renderer/ui/kit/words.ts";
import { shape, written } from "../../../src/shared/read.ts";
import { useStore } from "../../store/store.ts";

const readWritten = shape({ name: written, job: written });
type Written = Partial<ReturnType<typeof readWritten>>;

/** Nothing until the person has written something: another device may change it meanwhile. */
const nothing: Written = {};

/** What the person changes of a Bot, until it is saved. What they write outlives a page that the system ends. */
export function useEdits(bot: Bot) {
  const [about, store] = useStore((state) => state.profiles[bot.id]?.about);
  const [written, write, forget] = useWords<Written>(`edits ${bot.id}`, nothing, readWritten);
  const { name, job } = written;
  const [look, setLook] = useState<Look>();
  const { busy, problem, act } = useActing();
  const next = name?.trim();
  const renamed = name !== undefined && name !== bot.name;
  const rewritten = job !== undefined && job !== about;

  const drop = () => {
    forget();
    setLook(undefined);
  };
  const save = async () => {
    const change = { ...(next && next !== bot.name && { name: next }), ...(look && { look }) };
    if (Object.keys(change).length > 0) await store.update(bot.id, change);
    // What has not been read must not be overwritten.
    if (rewritten) await store.saveAbout(bot.id, job);
    // What was changed meanwhile is still to be saved.
    forget(written);
    setLook((now) => (now === look ? undefined : now));
  };

  return {
    name: name ?? bot.name,
    setName: (name: string) => write((before) => ({ ...before, name })),
    /** What it is to do; nothing while that is not known. */
    job: job ?? about,
    setJob: (job: string) => write((before) => ({ ...before, job })),
    look: look ?? bot.look,
    setLook,
    saving: busy !== "",
    problem,
    /** What is on its way counts as kept. */
    unsaved: busy === "" && (renamed || rewritten || look !== undefined),
    /** The person lets go of what they changed. */
    drop,
    save: (then: () => void) => act("save", save, then),
  };
}

export type Edits = ReturnType<typeof useEdits>;
