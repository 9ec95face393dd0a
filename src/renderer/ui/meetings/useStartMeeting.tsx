/*
 * Starts a recording for a chat once consent is kept in `storage`. Without it `begin` opens the
 * dialog, which the caller must render; confirming stores the consent and goes on to start.
 */
import { type ReactNode, useEffect, useState } from "react";
import { useStore } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { opened } from "../kit/opened.tsx";

const MeetingConsent = opened(async () => (await import("./MeetingConsent.tsx")).MeetingConsent);

const consentKey = "halvex.meeting.consent";

/** Begins to record a meeting for the chat; the first time it asks whether that is all right. */
export function useStartMeeting(
  chat: string,
  onProblem: (text: string) => void,
): { begin(): void; dialog: ReactNode } {
  const [{ room }, { host, storage }] = useStore(({ bots }) => ({
    room: bots.find(({ id }) => id === chat)?.room,
  }));
  const [asking, setAsking] = useState(false);

  const { problem, act } = useActing();
  // Reports again if `onProblem` is a new function while a problem stands, so callers should keep
  // it stable.
  useEffect(() => {
    if (problem) onProblem(problem);
  }, [problem, onProblem]);

  // A room is no Bot to own the record, so none is named.
  const start = () =>
    void act("start", () => host.meetingStart(room ? {} : { bot: chat }), undefined, "没开始记会议");
  const begin = () => {
    if (storage.getItem(consentKey)) start();
    else setAsking(true);
  };

  const dialog = asking && (
    <MeetingConsent
      onClose={() => setAsking(false)}
      onConfirm={() => {
        storage.setItem(consentKey, "1");
        setAsking(false);
        start();
      }}
    />
  );
  return { begin, dialog };
}
