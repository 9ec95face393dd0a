import { string } from "../../../../shared/read.ts";
import type { Bot } from "../../../app/model/bots.ts";
import { useActing } from "../../kit/acting.ts";
import { Button } from "../../kit/Button.tsx";
import { Field } from "../../kit/Field.tsx";
import { Sheet, SheetFrame } from "../../kit/Sheet.tsx";
import { useWords } from "../../kit/words.ts";
import { useView } from "../view.ts";
import styles from "./Sheets.module.css";

/** Gives the Bot or the room of the chat another name. */
export function Rename({ bot, onClose }: { bot: Bot; onClose(): void }) {
  const { chat, room, store } = useView();
  const { act } = useActing();
  const [text, setText, forget] = useWords(`name of ${chat}`, bot.name, string);
  const name = text.trim();
  const title = room ? "重命名群聊" : "重命名";
  const save = () => {
    if (!name) return;
    const rename = () => (room ? store.renameRoom(chat, name) : store.update(chat, { name }));
    if (name !== bot.name) void act("rename", rename, undefined, "没改成");
    close();
  };
  const close = () => {
    forget();
    onClose();
  };
  return (
    <Sheet label={title} onClose={close}>
      <SheetFrame width={360} className={styles.sheet}>
        <h2>{title}</h2>
        <Field
          aria-label="名字"
          autoFocus
          maxLength={40}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onFocus={(event) => event.currentTarget.select()}
          onEnter={save}
        />
        <div className={styles.buttons}>
          <Button onClick={close}>取消</Button>
          <Button tone="main" disabled={!name} onClick={save}>
            保存
          </Button>
        </div>
      </SheetFrame>
    </Sheet>
  );
}
