/*
 * Keeps a component's copy of the host's meeting state: null at first, then whatever `hear`
 * delivers, which is set up anew when `host` changes.
 */
import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { MeetingState } from "../../../shared/records.ts";
import { hear } from "../../app/surroundings/hear.ts";

/** The meeting that is being recorded. */
export function useMeeting(host: Host): MeetingState | null {
  const [meeting, setMeeting] = useState<MeetingState | null>(null);
  useEffect(() => hear(host.meeting, host.onMeeting, setMeeting), [host]);
  return meeting;
}
