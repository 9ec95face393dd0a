import { oneLine, quotation } from "../../../../shared/visible.ts";
import type { Blueprint } from "../../../app/model/template.ts";
import { plainSchedule } from "./schedule.ts";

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
