import type { MeetingState } from "../../shared/records.ts";

/** Hears each state of a recording, and tells at once when it breaks off: only then can the rest of the meeting be kept. */
export function breakHearer(tell: (words: { title: string; body: string }, bot?: string) => void) {
  let before: MeetingState | null = null;
  return (state: MeetingState | null): void => {
    const broke = state?.over && before && !before.over && before.status !== "stopping";
    before = state;
    if (broke)
      tell(
        { title: "会议记录停了", body: `「${state.title}」后面说的没有记下，要接着记就再开始一次` },
        state.bot,
      );
  };
}
