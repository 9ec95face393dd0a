import { useEffect, useRef, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { begin } from "../entry/begin.ts";
import { useMood } from "../entry/mood.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useChosen } from "../kit/chosen.ts";
import { Hint } from "../kit/Hint.tsx";
import { useMember } from "../kit/page.ts";
import { Activity } from "./Activity.tsx";
import { Files } from "./Files.tsx";
import { LookEditor } from "./LookEditor.tsx";
import { LookPopup } from "./LookPopup.tsx";
import { MemoryList } from "./MemoryList.tsx";
import styles from "./Panel.module.css";
import { PanelFrame } from "./PanelFrame.tsx";
import { Problem } from "./Section.tsx";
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

/** All that one sees and changes about a Bot. */
export function BotPanel(props: BotPanelProps) {
  const [bot] = useStore(({ bots }) => bots.find(({ id }) => id === props.id));
  return bot ? <Panel bot={bot} {...props} /> : null;
}

function Panel({ bot, start, onClose }: BotPanelProps & { bot: Bot }) {
  const { id } = bot;
  const member = useMember();
  const [{ primary, ready, settled }, store] = useStore((state) => ({
    primary: state.defaultId === id,
    ready: state.link.phase === "ready",
    settled: state.settled[id]?.at,
  }));
  const name = useChosen(`name ${id}`, bot.name, (name) => store.update(id, { name }));
  const look = useChosen(`look ${id}`, bot.look, (look) => store.update(id, { look }));
  const [tab, setTab] = useState<Tab>(start === "files" ? "files" : "activity");
  const [dressing, setDressing] = useState(false);
  const mood = useMood(id);
  const face = useRef<HTMLButtonElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the Bot may have changed its job in that reply
  useEffect(() => {
    if (ready) void store.loadProfile(id);
  }, [store, id, ready, settled]);

  const ask = (text: string) => {
    begin(store, id, text);
    onClose();
  };

  return (
    <PanelFrame<Tab>
      name={name.shown}
      face={
        <>
          <Hint label="编辑 Bot 头像" side="bottom">
            <button
              ref={face}
              type="button"
              className={styles.face}
              aria-label="编辑 Bot 头像"
              aria-expanded={dressing}
              disabled={member}
              onClick={() => setDressing(!dressing)}
            >
              <Avatar look={look.shown} size={60} mood={mood} />
              {primary && <i title="主 Bot">★</i>}
            </button>
          </Hint>
          {dressing && (
            <LookPopup face={face} onClose={() => setDressing(false)}>
              <LookEditor id={id} look={look.shown} primary={primary} onLook={look.choose} />
              <Problem text={look.problem} />
            </LookPopup>
          )}
        </>
      }
      onRename={member ? undefined : name.choose}
      tabs={tabs}
      tab={tab}
      onTab={setTab}
      problem={name.problem}
      onClose={onClose}
    >
      {tab === "activity" && <Activity bot={bot} anew={settled} onAsk={ask} />}
      {tab === "skills" && <SkillList id={id} onAsk={ask} />}
      {tab === "files" && <Files id={id} anew={settled} />}
      {tab === "memory" && <MemoryList id={id} />}
    </PanelFrame>
  );
}
