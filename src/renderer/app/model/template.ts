import type { Look } from "./looks.ts";

/** A Bot to hand on: what it is and does, without its conversations, memory and connected apps. */
export interface Blueprint {
  kind: "halvex-bot-template";
  version: number;
  name: string;
  look: Look;
  about: string;
  /** "AGENTS.md" without its managed blocks, and "SOUL.md". */
  files: Record<string, string>;
  routines: TemplateRoutine[];
  skills: TemplateSkill[];
  starters?: string[];
  title?: string;
}

export interface TemplateRoutine {
  name: string;
  message: string;
  /** The JSON text of the gateway's schedule. */
  schedule: string;
  outcome: boolean;
  enabled: boolean;
}

export interface TemplateSkill {
  name: string;
  /** Path to text; "SKILL.md" is the skill itself. */
  files: Record<string, string>;
}
