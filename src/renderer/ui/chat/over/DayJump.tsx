import { useState } from "react";
import { DayPicker, type DayPickerProps } from "react-day-picker";
import { zhCN } from "react-day-picker/locale";
import { dayKey } from "../../../app/model/time.ts";
import { useRemote } from "../../../app/surroundings/remote.ts";
import { Button } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { Sheet, SheetFrame } from "../../kit/Sheet.tsx";
import styles from "./DayJump.module.css";
import sheets from "./Sheets.module.css";

interface DayJumpProps {
  chat: string;
  /** Brings the days with messages, each as 2026-03-09. */
  load(): Promise<ReadonlySet<string>>;
  /** A time on the day to begin at. */
  near?: number;
  onPick(day: string): void;
  onClose(): void;
}

/** The day's first moment here. */
const dateOf = (day: string): Date => new Date(`${day}T00:00`);

const title = "跳到某一天";

/** Leads to a day of the conversation. */
export function DayJump({ chat, load, near, onPick, onClose }: DayJumpProps) {
  const read = async () => [...(await load())].sort();
  const { data: days, error } = useRemote(`days ${chat}`, read, { persist: false });

  return (
    <Sheet label={title} onClose={onClose}>
      <SheetFrame width={332} className={sheets.sheet}>
        <h2>{title}</h2>
        {!days && error ? (
          <p className={sheets.note} role="alert">
            没拿到对话日期：{error}
          </p>
        ) : !days ? (
          <p className={sheets.note} role="status">
            正在找有对话的日子…
          </p>
        ) : days.length === 0 ? (
          <p className={sheets.note}>还没有对话。</p>
        ) : (
          <>
            <Calendar key={days.length} days={days} near={near} onPick={onPick} />
            <p className={sheets.note}>有对话的 {days.length} 天可以点</p>
          </>
        )}
        <div className={sheets.buttons}>
          <Button onClick={onClose}>取消</Button>
        </div>
      </SheetFrame>
    </Sheet>
  );
}

const classNames = {
  root: styles.calendar,
  months: styles.months,
  month_caption: styles.caption,
  nav: styles.nav,
  button_previous: styles.turn,
  button_next: styles.turn,
  month_grid: styles.grid,
  weekday: styles.weekday,
  day: styles.day,
  day_button: styles.button,
  today: styles.today,
  selected: styles.selected,
  disabled: styles.without,
};

const components: DayPickerProps["components"] = {
  Chevron: ({ orientation }) => <Icon name={orientation === "left" ? "back" : "chevron"} size={15} />,
};

type CalendarProps = Pick<DayJumpProps, "near" | "onPick"> & { days: readonly string[] };

function Calendar({ days, near, onPick }: CalendarProps) {
  const [talked] = useState(() => new Set(days));
  const wanted = near === undefined ? undefined : dayKey(near);
  const chosen = wanted !== undefined && talked.has(wanted) ? dateOf(wanted) : undefined;
  const [first, last] = [dateOf(days[0]!), dateOf(days.at(-1)!)];
  return (
    <DayPicker
      mode="single"
      required
      locale={zhCN}
      selected={chosen}
      defaultMonth={chosen ?? last}
      startMonth={first}
      endMonth={last}
      disabled={(date) => !talked.has(dayKey(date.getTime()))}
      onSelect={(_, date) => onPick(dayKey(date.getTime()))}
      classNames={classNames}
      components={components}
    />
  );
}
