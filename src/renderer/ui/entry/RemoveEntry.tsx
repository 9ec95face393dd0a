import { quotation } from "../../../shared/visible.ts";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Confirm } from "../kit/Confirm.tsx";
import { Face } from "./Face.tsx";
import { where } from "./place-name.ts";

interface RemoveEntryProps {
  bot: Bot;
  onClose(): void;
}

/** Asks before a Bot or a room is deleted for good. */
export function RemoveEntry({ bot, onClose }: RemoveEntryProps) {
  const [{ place, rooms }, store] = useStore(({ link, bots }) => ({
    place: link.place,
    rooms: bots.flatMap(({ name, members }) => (members?.includes(bot.id) ? quotation(name) : [])).join(""),
  }));
  const { busy, problem, act } = useActing();
  const remove = () => (bot.room ? store.removeRoom(bot.id) : store.remove(bot.id));
  return (
    <Confirm
      face={<Face bot={bot} size={44} />}
      title={`删除${quotation(bot.name)}？`}
      action="删除"
      danger
      busy={busy !== ""}
      onConfirm={() => void act("remove", remove, onClose, "没删掉")}
      onCancel={onClose}
    >
      {problem ||
        (bot.room
          ? "群里的聊天记录会删掉，群里的 Bot 都还在。"
          : `它的对话${rooms && `（连同${rooms}里的）`}、记忆、文件和例行任务都会从${where(place)}上删掉，找不回来。`)}
    </Confirm>
  );
}
