import type { ReactNode } from "react";
import { oneLine, visible } from "../../../shared/visible.ts";
import { type DiffRow, diff } from "../../app/model/profile.ts";
import type { PendingChange } from "../../app/pending-changes.ts";
import { gapRowsCounted } from "../cards/parts/gaps.ts";
import { Whole } from "../cards/parts/Whole.tsx";
import { IconButton } from "../kit/Button.tsx";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import styles from "./Panel.module.css";
import { Problem } from "./Section.tsx";

/** A change as the person is shown it. */
export interface Shown {
  item: PendingChange;
  before: string;
  after: string;
  rows: DiffRow[];
}

export function shownOf(item: PendingChange, before: string, after: string): Shown {
  const alone = item.kind === "skill" && before === "";
  const whole = () => after.split("\n").map((line): DiffRow => ({ mark: " ", line }));
  return { item, before, after, rows: gapRowsCounted(alone ? whole() : diff(before, after)) };
}

interface PendingSheetProps {
  shown: Shown;
  /** The Bot's reason. */
  why: string;
  problem: string;
  /** The answers. */
  children: ReactNode;
  onClose(): void;
}

/** What exactly a Bot would change about itself. */
export const PendingSheet = ({ shown, why, problem, children, onClose }: PendingSheetProps) => (
  <Sheet label="看改了什么" onClose={onClose}>
    <SheetFrame width={620} className={styles.preview}>
      <header>
        <h2>
          {oneLine(
            shown.item.kind === "skill"
              ? `技能「${shown.item.name}」`
              : `${shown.item.file}：${shown.item.title}`,
          )}
        </h2>
        <IconButton name="close" label="关闭" onClick={onClose} />
      </header>
      <p className={styles.why}>{visible(why)}</p>
      <Whole key={`${shown.before}\n${shown.after}`} name={shown.item.id} className={styles.change}>
        {shown.rows.length === 0 && "没有改动"}
        {shown.rows.map(({ mark, line }, index) => (
          <span key={index} data-mark={mark}>
            {`${mark === " " ? "  " : `${mark} `}${visible(line) || " "}\n`}
          </span>
        ))}
      </Whole>
      <Problem text={problem} />
      <footer>{children}</footer>
    </SheetFrame>
  </Sheet>
);
