import { useEffect, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { MeetingState } from "../../../shared/records.ts";

/** The meeting that is being recorded. */
export function useMeeting(host: Host): MeetingState | null {
  const [meeting, setMeeting] = useState<MeetingState | null>(null);
  useEffect(() => {
    let told = false;
    const end = host.onMeeting((state) => {
      told = true;
      setMeeting(state);
    });
    host.meeting().then(
      (state) => told || setMeeting(state),
      () => {},
    );
    return () => {
      told = true;
      end();
    };
  }, [host]);
  return meeting;
}
