import type { Members } from "../desk.ts";

const notYet = (): never => {
  throw new Error("演示里还做不到这件事");
};

/** The members whose screens are still to come: dictation, meetings, region capture, MCP sign-in. */
export const comingMembers: Members<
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
