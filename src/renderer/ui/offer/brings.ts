import { quotation } from "../../../shared/visible.ts";
import type { Blueprint } from "../../app/model/template.ts";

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
