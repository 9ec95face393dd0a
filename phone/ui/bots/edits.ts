import { useEffect, useRef, useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { Look } from "../../../src/renderer/app/model/looks.ts";
import { ofGateway } from "../../../src/renderer/app/surroundings/gateway.ts";
import { kept } from "../../../src/renderer/app/surroundings/kept.ts";
import { readJson, removeUnder, write } from "../../../src/renderer/app/surroundings/surroundings.ts";
import { shape, written } from "../../../src/shared/read.ts";
import { messageOf } from "../../../src/shared/scrub.ts";
import { useStore } from "../../store/store.ts";

const readWritten = shape({ name: written, job: written });

const prefix = "halvex.editing.";
ofGateway(() => removeUnder(kept, prefix));

/** What the person changes of a Bot, until it is saved. What they write outlives a page that the system ends. */
export function useEdits(bot: Bot) {
  const [about, store] = useStore((state) => state.profiles[bot.id]?.about);
  const key = prefix + bot.id;
  const left = useRef(readJson(kept, key));
  /** Nothing until the person has written something: another device may change it meanwhile. */
  const [name, setName] = useState<string>();
  const [job, setJob] = useState<string>();
  const [look, setLook] = useState<Look>();
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const next = name?.trim();
  const renamed = name !== undefined && name !== bot.name;
  const rewritten = job !== undefined && job !== about;

  useEffect(() => {
    if (renamed || rewritten) write(kept, key, JSON.stringify({ name, job }));
    else if (left.current === undefined) kept.removeItem(key);
  }, [key, name, job, renamed, rewritten]);
  useEffect(
    () => () => {
      if (left.current === undefined) kept.removeItem(key);
    },
    [key],
  );
  return {
    name: name ?? bot.name,
    setName,
    /** What it is to do; nothing while that is not known. */
    job: job ?? about,
    setJob,
    look: look ?? bot.look,
    setLook,
    saving,
    problem,
    setProblem,
    written: renamed || rewritten || look !== undefined,
    /** Lets go of what was written, but for what a page that has ended left. */
    begin(): void {
      const before = readWritten(left.current);
      left.current = undefined;
      setName(before.name);
      setJob(before.job);
      setLook(undefined);
      setProblem("");
    },
    async save(then: () => void): Promise<void> {
      setSaving(true);
      setProblem("");
      const change = { ...(next && next !== bot.name && { name: next }), ...(look && { look }) };
      try {
        if (Object.keys(change).length > 0) await store.update(bot.id, change);
        // What has not been read must not be overwritten.
        if (rewritten) await store.saveAbout(bot.id, job);
        setName(undefined);
        setJob(undefined);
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
