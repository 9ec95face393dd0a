import { oneLine, quotation } from "../../../shared/visible.ts";
import type { Blueprint } from "../../app/store/ops.ts";
import { plainSchedule } from "./schedule.ts";

/** What a template brings beside its name and look; empty when that is nothing. */
export function brings({ title, routines, skills, files }: Blueprint): string {
  return [
    title && `工种${quotation(title)}`,
    routines.length > 0 && `${routines.length} 个例行`,
    skills.length > 0 && `${skills.length} 个技能（装上后在「待确认」里收下）`,
    "AGENTS.md" in files && "设定",
    "SOUL.md" in files && "人设",
  ]
    .filter(Boolean)
    .join("、");
}

/** A text that a template gives the new Bot to go by. */
export interface Brought {
  title: string;
  /** When a routine runs, or the name of a skill's file. */
  detail?: string;
  text: string;
}

/** All that the new Bot gets to read. */
export const textsIn = ({ files, starters = [], routines, skills }: Blueprint): Brought[] =>
  [
    { title: "设定", text: files["AGENTS.md"] ?? "" },
    { title: "人设", text: files["SOUL.md"] ?? "" },
    { title: "开场建议", text: starters.join("\n") },
    ...routines.map(({ name, message, schedule, enabled }) => ({
      title: quotation(name),
      detail: `${plainSchedule(schedule)}${enabled ? "" : "（先停着）"}`,
      text: message,
    })),
    ...skills.flatMap(({ name, files }) =>
      Object.entries(files).map(([file, text]) => ({
        title: `技能${quotation(name)}`,
        detail: oneLine(file),
        text,
      })),
    ),
  ].filter(({ text }) => text.trim() !== "");
