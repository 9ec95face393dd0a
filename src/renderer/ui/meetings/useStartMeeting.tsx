import { type ReactNode, useEffect, useState } from "react";
import { useStore } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Confirm } from "../kit/Confirm.tsx";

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
  useEffect(() => {
    if (problem) onProblem(problem);
  }, [problem, onProblem]);

  const start = () =>
    void act("start", () => host.meetingStart(room ? {} : { bot: chat }), undefined, "没开始记会议");
  const begin = () => {
    if (storage.getItem(consentKey)) start();
    else setAsking(true);
  };

  const dialog = asking && (
    <MeetingConsent
      onCancel={() => setAsking(false)}
      onConfirm={() => {
        storage.setItem(consentKey, "1");
        setAsking(false);
        start();
      }}
    />
  );
  return { begin, dialog };
}

const MeetingConsent = (props: { onConfirm(): void; onCancel(): void }) => (
  <Confirm title="开始记会议？" action="开始记录" {...props}>
    Halvex Bot 会录下你的麦克风和电脑里播放的声音（Zoom、Google Meet、Teams、电话等任何 App
    里其他人说的话），在这台 Mac 上转成文字，结束后交给 Bot
    整理纪要和待办。录音会录到会上所有人，需要时请先征得他们的同意。第一次会要麦克风和「屏幕与系统录音」里的系统声音权限。
  </Confirm>
);
