import type { Members } from "../desk.ts";

const notYet = (): never => {
  throw new Error("演示里还做不到这件事");
};

/** The members whose screens are still to come: the Bot's browser, dictation, meetings, region capture, MCP sign-in. */
export const comingMembers: Members<
  | "watch"
  | "mcpLogin"
  | "captureScreen"
  | "dictate"
  | "stopDictate"
  | "meeting"
  | "meetingStart"
  | "meetingStop"
  | "meetings"
  | "meetingRecord"
  | "meetingDelete"
> = {
  watch() {},
  mcpLogin: notYet,
  captureScreen: () => null,
  dictate: notYet,
  stopDictate() {},
  meeting: () => null,
  meetingStart: notYet,
  meetingStop: () => null,
  meetings: () => [],
  meetingRecord: () => null,
  meetingDelete() {},
};
