import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { Look } from "../../../src/renderer/app/model/looks.ts";
import { messageOf } from "../../../src/shared/scrub.ts";
import { useStore } from "../../store/store.ts";

/** What the person changes of a Bot, until it is saved. */
export function useEdits(bot: Bot) {
  const [about, store] = useStore((state) => state.profiles[bot.id]?.about);
  const [name, setName] = useState(bot.name);
  /** Nothing until the person has written something. */
  const [job, setJob] = useState<string>();
  const [look, setLook] = useState<Look>();
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const rewritten = job !== undefined && job !== about;
  return {
    name,
    setName,
    /** What it is to do; nothing while that is not known. */
    job: job ?? about,
    setJob,
    look: look ?? bot.look,
    setLook,
    saving,
    problem,
    setProblem,
    written: name !== bot.name || rewritten || look !== undefined,
    begin(): void {
      setName(bot.name);
      setJob(undefined);
      setLook(undefined);
      setProblem("");
    },
    async save(then: () => void): Promise<void> {
      setSaving(true);
      setProblem("");
      const next = name.trim();
      const renamed = next !== "" && next !== bot.name;
      try {
        if (renamed || look)
          await store.update(bot.id, { ...(renamed && { name: next }), ...(look && { look }) });
        // What has not been read must not be overwritten.
        if (rewritten) await store.saveAbout(bot.id, job);
        setLook(undefined);
        then();
      } catch (error) {
        setProblem(messageOf(error));
      }
      setSaving(false);
    },
  };
}

export type Edits = ReturnType<typeof useEdits>;
