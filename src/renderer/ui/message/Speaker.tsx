import type { Color } from "../../app/model/looks.ts";
import type { Bot } from "../../app/store/state.ts";

export interface SpeakerFaceProps {
  who: Bot;
  busy?: boolean;
  onOpen(): void;
  onProfile?(): void;
}

/** The small face beside what a member of a room said. */
export function SpeakerFace(_: SpeakerFaceProps) {
  return null;
}

/** The colour of a speaker's name. */
export const nameColor = (_: Color): string => "var(--ink-2)";
