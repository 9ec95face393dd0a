import { useState } from "react";
import { useCloudComputer } from "../../app/cloud-computer.ts";
import type { Bot } from "../../app/model/bots.ts";
import { colors, type Look, toneOf } from "../../app/model/looks.ts";
import { type CheckIn, type Routine, whenText } from "../../app/model/routines.ts";
import { type Routines as Known, setCheckIn, switchRoutine, useRoutines } from "../../app/routines.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useChosen } from "../kit/chosen.ts";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import { Select } from "../kit/Select.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { Switch } from "../kit/Switch.tsx";
import { useToday } from "../kit/today.ts";
import { RoutineSheet } from "../routines/RoutineSheet.tsx";
import { InletSection } from "./InletSection.tsx";
import styles from "./Panel.module.css";
import { PendingSection } from "./PendingSection.tsx";
import { Notices } from "./PhonePush.tsx";
import { Problem, Section } from "./Section.tsx";

type Cadence = CheckIn["cadence"];

const cadences: { value: Cadence; label: string }[] = [
  { value: "off", label: "不发" },
  { value: "weekdays", label: "工作日" },
  { value: "daily", label: "每天" },
  { value: "weekly", label: "每周" },
];

const cadenceText: Record<Cadence, string> = { off: "", weekdays: "工作日", daily: "每天", weekly: "每周一" };

const cloudText = { running: "运行中", asleep: "休眠中", preparing: "正在醒来…", unknown: "看不到状态" };

interface ActivityProps {
  bot: Bot;
  /** Changes when the Bot may have changed something. */
  anew: unknown;
  onAsk(text: string): void;
}

/** What a Bot does by itself, where, and whom it tells. */
export function Activity({ bot, anew, onAsk }: ActivityProps) {
  const [place, store] = useStore(({ link }) => link.place);
  const local = place === "local";
  const { cloud } = useCloudComputer(store.host, place);
  const known = useRoutines(store.host, bot.id, anew);
  return (
    <>
      <PendingSection bot={bot.id} anew={anew} />
      <Section title="更新">
        <CheckInRow bot={bot.id} known={known} />
      </Section>
      <Routines bot={bot} known={known} onAsk={onAsk} />
      <Section title="电脑">
        <button type="button" className={styles.row} onClick={() => store.watch(bot.id)}>
          <span className={styles.words}>
            {local ? "它的浏览器" : "Bot 的电脑"}
            <span>{local ? "开在这台 Mac 上，点开看它在做什么" : `云电脑 · ${cloudText[cloud.state]}`}</span>
          </span>
          <Icon name="monitor" size={16} />
        </button>
      </Section>
      <InletSection bot={bot} />
      <Section title="通知">
        <Notices id={bot.id} />
      </Section>
    </>
  );
}

function CheckInRow({ bot, known: { checkIn, reload } }: { bot: string; known: Known }) {
  const store = useOps();
  const member = useMember();
  const on = checkIn?.enabled && checkIn.cadence !== "off" ? checkIn : undefined;
  const save = async (cadence: Cadence) => {
    await setCheckIn(store, bot, cadence);
    await reload();
  };
  const { shown, problem, choose } = useChosen(`check-in ${bot}`, on?.cadence ?? "off", save, "没改成");
  return (
    <>
      <div className={styles.row}>
        <span className={styles.words}>
          向我发送更新
          <span>
            {on
              ? `${cadenceText[on.cadence]} ${on.hour}:${String(on.minute).padStart(2, "0")} 左右`
              : "按时汇报进展和在等你的事"}
          </span>
        </span>
        <Select
          label="向我发送更新"
          value={shown}
          options={cadences}
          disabled={member || checkIn === undefined}
          onChange={(cadence) => choose(cadence as Cadence)}
        />
      </div>
      <Problem text={problem} />
    </>
  );
}

interface RoutinesProps {
  bot: Bot;
  known: Known;
  onAsk(text: string): void;
}

function Routines({ bot, known: { routines, error, reload }, onAsk }: RoutinesProps) {
  const [open, setOpen] = useState<string>();
  const member = useMember();
  return (
    <Section title="例行任务">
      {!routines &&
        (error ? <p className={styles.note}>没读到例行任务：{error}</p> : <SkeletonRows count={2} />)}
      {routines?.length === 0 && <p className={styles.note}>还没有例行任务。</p>}
      {routines?.map((routine) => (
        <RoutineRow
          key={routine.id}
          routine={routine}
          color={trackOf(bot.look)}
          onOpen={() => setOpen(routine.id)}
          onChanged={reload}
        />
      ))}
      {!member && (
        <button type="button" className={styles.row} onClick={() => onAsk("每个工作日早上 9 点，")}>
          <Icon name="plus" size={15} />
          新建例行任务
        </button>
      )}
      {open !== undefined && <RoutineSheet bot={bot.id} routine={open} onClose={() => setOpen(undefined)} />}
    </Section>
  );
}

interface RoutineRowProps {
  routine: Routine;
  color: string;
  onOpen(): void;
  onChanged(): Promise<unknown>;
}

function RoutineRow({ routine, color, onOpen, onChanged }: RoutineRowProps) {
  const store = useOps();
  const member = useMember();
  const save = async (on: boolean) => {
    await switchRoutine(store, routine.id, on);
    await onChanged();
  };
  const { shown, problem, choose } = useChosen(
    `routine ${routine.id}`,
    routine.enabled,
    save,
    `「${routine.name}」没改成`,
  );
  useToday();
  return (
    <>
      <div className={styles.row}>
        <Icon name="clock" size={15} />
        <button type="button" className={styles.words} title="看详情" onClick={onOpen}>
          <b>{routine.name}</b>
          <span className={styles.two}>
            {routine.failures > 0 && <em>上次没跑成 · </em>}
            {scheduleOf(routine)}
          </span>
        </button>
        <Switch label={routine.name} checked={shown} color={color} disabled={member} onChange={choose} />
      </div>
      <Problem text={problem} />
    </>
  );
}

/** The darkest would be gone on the dark page. */
function trackOf(look: Look): string {
  const tone = toneOf(look);
  return tone === colors.ink ? `light-dark(${tone}, #767c92)` : tone;
}

const scheduleOf = ({ enabled, when, next }: Routine): string =>
  enabled && next ? `${when} · 下次 ${whenText(next)}` : when;
