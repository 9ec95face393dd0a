import { useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import type { Bot } from "../../app/model/bots.ts";
import { colors, type Look, toneOf } from "../../app/model/looks.ts";
import { type CheckIn, type Routine, whenText } from "../../app/model/routines.ts";
import { useStore } from "../../app/store/store.ts";
import { Icon } from "../kit/Icon.tsx";
import { Select } from "../kit/Select.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { Switch } from "../kit/Switch.tsx";
import { useToday } from "../kit/today.ts";
import { RoutineSheet } from "../routines/RoutineSheet.tsx";
import { useChosen } from "./chosen.ts";
import { InletSection } from "./InletSection.tsx";
import { known } from "./known.ts";
import styles from "./Panel.module.css";
import { PendingSection } from "./PendingSection.tsx";
import { Notices } from "./PhonePush.tsx";
import { Section } from "./Section.tsx";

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
  member: boolean;
  onAsk(text: string): void;
  onProblem(text: string): void;
}

/** What a Bot does by itself, where, and whom it tells. */
export function Activity({ bot, member, onAsk, onProblem }: ActivityProps) {
  const [{ local, cloud }, store] = useStore(({ link, cloud }) => ({
    local: link.place === "local",
    cloud: cloud.state,
  }));
  return (
    <>
      <PendingSection bot={bot.id} member={member} />
      <Section title="更新">
        <CheckInRow bot={bot.id} member={member} onProblem={onProblem} />
      </Section>
      <Routines bot={bot} member={member} onAsk={onAsk} />
      <Section title="电脑">
        <button type="button" className={styles.row} onClick={() => store.watch(bot.id)}>
          <span className={styles.words}>
            {local ? "它的浏览器" : "Bot 的电脑"}
            <span>{local ? "开在这台 Mac 上，点开看它在做什么" : `云电脑 · ${cloudText[cloud]}`}</span>
          </span>
          <Icon name="monitor" size={16} />
        </button>
      </Section>
      <InletSection bot={bot} member={member} />
      <Section title="通知">
        <Notices id={bot.id} member={member} />
      </Section>
    </>
  );
}

function CheckInRow({
  bot,
  member,
  onProblem,
}: Pick<ActivityProps, "member" | "onProblem"> & { bot: string }) {
  const [checkIn, store] = useStore(({ checkIns }) => known(checkIns[bot], `checkin:${bot}`));
  const [saving, setSaving] = useState<Cadence>();
  const choose = async (cadence: Cadence) => {
    setSaving(cadence);
    onProblem("");
    await store.setCheckIn(bot, cadence).catch((error) => onProblem(`没改成：${messageOf(error)}`));
    setSaving(undefined);
  };
  const on = checkIn?.enabled && checkIn.cadence !== "off" ? checkIn : undefined;
  return (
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
        value={saving ?? on?.cadence ?? "off"}
        options={cadences}
        disabled={member || checkIn === undefined || saving !== undefined}
        onChange={(cadence) => void choose(cadence as Cadence)}
      />
    </div>
  );
}

function Routines({ bot, member, onAsk }: Omit<ActivityProps, "onProblem">) {
  const [routines, store] = useStore((state) => known(state.routines[bot.id], `routines:${bot.id}`));
  const [open, setOpen] = useState<string>();
  return (
    <Section title="例行任务">
      {!routines && <SkeletonRows count={2} />}
      {routines?.length === 0 && <p className={styles.note}>还没有例行任务。</p>}
      {routines?.map((routine) => (
        <RoutineRow
          key={routine.id}
          routine={routine}
          color={trackOf(bot.look)}
          member={member}
          onOpen={() => setOpen(routine.id)}
          onSwitch={(on) => store.toggleRoutine(bot.id, routine.id, on)}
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
  member: boolean;
  onOpen(): void;
  onSwitch(on: boolean): Promise<void>;
}

function RoutineRow({ routine, color, member, onOpen, onSwitch }: RoutineRowProps) {
  const [on, choose] = useChosen(routine.enabled);
  useToday();
  return (
    <div className={styles.row}>
      <Icon name="clock" size={15} />
      <button type="button" className={styles.words} title="看详情" onClick={onOpen}>
        <b>{routine.name}</b>
        <span>
          {routine.failures > 0 && <em>上次没跑成 · </em>}
          {scheduleOf(routine)}
        </span>
      </button>
      <Switch
        label={on ? "停用" : "启用"}
        about={routine.name}
        checked={on}
        color={color}
        disabled={member}
        onChange={(next) => choose(next, onSwitch(next))}
      />
    </div>
  );
}

/** The darkest would be gone on the dark page. */
function trackOf(look: Look): string {
  const tone = toneOf(look);
  return tone === colors.ink ? `light-dark(${tone}, #767c92)` : tone;
}

const scheduleOf = ({ enabled, when, next }: Routine): string =>
  enabled && next ? `${when} · 下次 ${whenText(next)}` : when;
