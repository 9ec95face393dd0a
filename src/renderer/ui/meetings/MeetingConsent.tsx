/*
 * Tells what a recording takes in before it starts, and leaves confirming or closing to the
 * caller's two callbacks.
 */
import { Confirm } from "../kit/Confirm.tsx";

export const MeetingConsent = ({ onConfirm, onClose }: { onConfirm(): void; onClose(): void }) => (
  <Confirm title="开始记会议？" action="开始记录" onConfirm={onConfirm} onCancel={onClose}>
    Halvex Bot 会录下你的麦克风和电脑里播放的声音（Zoom、Google Meet、Teams、电话等任何 App
    里其他人说的话），在这台 Mac 上转成文字，结束后交给 Bot
    整理纪要和待办。录音会录到会上所有人，需要时请先征得他们的同意。第一次会要麦克风和「屏幕与系统录音」里的系统声音权限。
  </Confirm>
);
