import type { SendState } from "../../app/model/lines.ts";

export interface SendNoteProps {
  send: SendState;
  onResend(): void;
  onDiscard(): void;
}

/** How far a message has come. */
export function SendNote(_: SendNoteProps) {
  return null;
}
