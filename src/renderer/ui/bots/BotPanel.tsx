import { useEffect, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { begin } from "../entry/begin.ts";
import { useMood } from "../entry/mood.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Activity } from "./Activity.tsx";
import { useChosen } from "./chosen.ts";
import { Files } from "./Files.tsx";
import { LookEditor } from "./LookEditor.tsx";
import { LookPopup } from "./LookPopup.tsx";
import { MemoryList } from "./MemoryList.tsx";
import styles from "./Panel.module.css";
import { PanelFrame } from "./PanelFrame.tsx";
import { SkillList } from "./SkillList.tsx";

interface BotPanelProps {
  id: string;
  /** "files" opens the files. */
  start?: string;
  onClose(): void;
}

const tabs = [
  { id: "activity", label: "动态" },
  { id: "skills", label: "技能" },
  { id: "files", label: "资料库" },
  { id: "memory", label: "记忆" },
] as const;

type Tab = (typeof tabs)[number]["id"];

const statusEvery = 15_000;

/** All that one sees and changes about a Bot. */
export function BotPanel(props: BotPanelProps) {
  const [bot] = useStore(({ bots }) => bots.find(({ id }) => id === props.id));
  return bot ? <Panel bot={bot} {...props} /> : null;
}

function Panel({ bot, start, onClose }: BotPanelProps & { bot: Bot }) {
  const { id } = bot;
  const [name, rename] = useChosen(bot.name);
  const [look, dress] = useChosen(bot.look);
  const [{ member, primary }, store] = useStore(({ link, defaultId }) => ({
    member: link.access === "limited",
    primary: defaultId === id,
  }));
  const [tab, setTab] = useState<Tab>(start === "files" ? "files" : "activity");
  const [dressing, setDressing] = useState(false);
  const [problem, setProblem] = useState("");
  const mood = useMood(id);
  const face = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    void store.loadProfile(id);
    void store.loadRoutines(id);
    void store.loadArtifacts(id);
    void store.loadCloud();
    const timer = setInterval(() => void store.loadCloud(), statusEvery);
    return () => clearInterval(timer);
  }, [store, id]);

  const save = async (change: Parameters<typeof store.update>[1]) => {
    setProblem("");
    await store.update(id, change).catch((error) => setProblem(messageOf(error)));
  };
  const ask = (text: string) => {
    begin(store, id, text);
    onClose();
  };

  return (
    <PanelFrame<Tab>
      name={name}
      face={
        <>
          <button
            ref={face}
            type="button"
            className={styles.face}
            aria-label="编辑 Bot 头像"
            title={member ? undefined : "编辑 Bot 头像"}
            aria-expanded={dressing}
            disabled={member}
            onClick={() => setDressing(!dressing)}
          >
            <Avatar look={look} size={60} mood={mood} />
            {primary && <i title="主 Bot">★</i>}
          </button>
          {dressing && (
            <LookPopup face={face} onClose={() => setDressing(false)}>
              <LookEditor
                id={id}
                look={look}
                primary={primary}
                onLook={(next) => dress(next, save({ look: next }))}
                onProblem={setProblem}
              />
              {problem && (
                <p className={styles.problem} role="alert">
                  {problem}
                </p>
              )}
            </LookPopup>
          )}
        </>
      }
      onRename={member ? undefined : (next) => rename(next, save({ name: next }))}
      tabs={tabs}
      tab={tab}
      onTab={setTab}
      problem={dressing ? "" : problem}
      onClose={onClose}
    >
      {tab === "activity" && <Activity bot={bot} member={member} onAsk={ask} onProblem={setProblem} />}
      {tab === "skills" && <SkillList id={id} member={member} onAsk={ask} />}
      {tab === "files" && <Files id={id} />}
      {tab === "memory" && <MemoryList id={id} member={member} />}
    </PanelFrame>
  );
}
