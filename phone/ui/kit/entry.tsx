import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { messageOf } from "../../../src/shared/scrub.ts";
import { useOps } from "../../store/store.ts";
import styles from "./entry.module.css";
import { Face } from "./Face.tsx";
import { PhoneSheet } from "./PhoneSheet.tsx";

interface EntryDialogProps {
  bot: Bot;
  onClose(): void;
  /** Hears why it did not work. */
  onProblem(problem: string): void;
}

/** Asks before a Bot or a room is deleted. */
export function DeleteEntry({ bot, onClose, onProblem }: EntryDialogProps) {
  const store = useOps();
  const remove = () => {
    onClose();
    const removed = bot.room ? store.removeRoom(bot.id) : store.remove(bot.id);
    removed.catch((error) => onProblem(`没删掉：${messageOf(error)}`));
  };
  return (
    <Confirm
      face={<Face bot={bot} size={44} />}
      title={`删除「${bot.name}」？`}
      action="删除"
      danger
      onConfirm={remove}
      onCancel={onClose}
    >
      {bot.room
        ? "群里的聊天记录会删掉，群里的 Bot 都还在。"
        : "它的对话、记忆和文件都会从云电脑上删掉，找不回来。"}
    </Confirm>
  );
}

/** Gives a Bot or a room another name. */
export function RenameEntry({ bot, onClose, onProblem }: EntryDialogProps) {
  const store = useOps();
  const [text, setText] = useState(bot.name);
  const name = text.trim();
  const save = () => {
    if (!name) return;
    onClose();
    if (name === bot.name) return;
    const renamed = bot.room ? store.renameRoom(bot.id, name) : store.update(bot.id, { name });
    renamed.catch((error) => onProblem(`没改成：${messageOf(error)}`));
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
      <div className={styles.buttons}>
        <Button size={36} onClick={onClose}>
          取消
        </Button>
        <Button size={36} tone="main" disabled={!name} onClick={save}>
          保存
        </Button>
      </div>
    </PhoneSheet>
  );
}
