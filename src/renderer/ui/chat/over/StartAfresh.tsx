import type { Bot } from "../../../app/model/bots.ts";
import { Face } from "../../entry/Face.tsx";
import { useActing } from "../../kit/acting.ts";
import { Confirm } from "../../kit/Confirm.tsx";
import { useView } from "../view.ts";

interface StartAfreshProps {
  bot: Bot;
  /** The Bot notes down first what it still needs. */
  carry?: boolean;
  onClose(): void;
}

/** Empties the chat for good. */
export function StartAfresh({ bot, carry = true, onClose }: StartAfreshProps) {
  const { chat, store } = useView();
  const { busy: doing, problem, act } = useActing();
  const busy = doing !== "";
  const start = () => void act("fresh", () => store.fresh(chat, carry), onClose, "没能重新开始");
  return (
    <Confirm
      face={<Face bot={bot} size={44} />}
      title={`和「${bot.name}」重新开始对话？`}
      action={busy ? "正在整理…" : "重新开始"}
      danger
      busy={busy}
      onConfirm={start}
      onCancel={busy ? undefined : onClose}
    >
      {busy && carry && `${bot.name} 正在把还用得上的要点记进记忆，记完就清空对话…`}
      {busy && !carry && "正在清空对话…"}
      {!busy &&
        (problem ||
          `聊天记录和里面的文件会清空，找不回来，想留的先存下来。Bot 的记忆、工作区里的文件、例行任务和设置都会保留${carry ? "，开始前它会先把进行中的事记下来" : ""}。`)}
    </Confirm>
  );
}
