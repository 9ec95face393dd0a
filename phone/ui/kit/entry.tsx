import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { quotation } from "../../../src/shared/visible.ts";
import { useOps, useStore } from "../../store/store.ts";
import styles from "./entry.module.css";
import { Face } from "./Face.tsx";
import { PhoneSheet } from "./PhoneSheet.tsx";
import { Problem } from "./Problem.tsx";

interface EntryDialogProps {
  bot: Bot;
  onClose(): void;
}

/** Asks before a Bot or a room is deleted. */
export function DeleteEntry({ bot, onClose }: EntryDialogProps) {
  const [rooms, store] = useStore(({ bots }) =>
    bots
      .flatMap(({ room, members, name }) => (room && members?.includes(bot.id) ? quotation(name) : []))
      .join(""),
  );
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
      {bot.room
        ? "群里的聊天记录会删掉，群里的 Bot 都还在。"
        : `它的对话${rooms && `（连同${rooms}里的）`}、记忆、文件和例行任务都会从云电脑上删掉，找不回来。`}
      <Problem text={problem} />
    </Confirm>
  );
}

/** Gives a Bot or a room another name. */
export function RenameEntry({ bot, onClose }: EntryDialogProps) {
  const store = useOps();
  const { busy, problem, act } = useActing();
  const [text, setText] = useState(bot.name);
  const name = text.trim();
  const rename = () => (bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name }));
  const save = () => {
    if (name === bot.name) onClose();
    else if (name) void act("rename", rename, onClose, "没改成");
  };
  const title = bot.room ? "重命名群聊" : "重命名";
  return (
    <PhoneSheet label={title} title={title} width={360} low onClose={onClose}>
      <Field
        autoFocus
        className={styles.field}
        aria-label="新名字"
        maxLength={40}
        value={text}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setText(target.value)}
        onEnter={save}
      />
      <Problem text={problem} />
      <div className={styles.buttons}>
        <Button size={36} onClick={onClose}>
          取消
        </Button>
        <Button size={36} tone="main" disabled={!name || busy !== ""} onClick={save}>
          {busy ? "保存中…" : "保存"}
        </Button>
      </div>
    </PhoneSheet>
  );
}
