import { type FormEvent, useId, useState } from "react";
import { colorNames, type Look, pickable } from "../../../src/renderer/app/model/looks.ts";
import { LookPicker } from "../../../src/renderer/ui/bots/LookPicker.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { useWords } from "../../../src/renderer/ui/kit/words.ts";
import { useOps } from "../../store/store.ts";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import styles from "./Making.module.css";

const pick = <T,>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!;

/** Makes a Bot with a name and a look. */
export function NewBot({ onMade, onClose }: { onMade(id: string): void; onClose(): void }) {
  const store = useOps();
  const [look, setLook] = useState<Look>(() => ({ shape: pick(pickable), color: pick(colorNames) }));
  const form = useId();
  const [typed, setTyped, forget] = useWords("new Bot", "");
  const { busy, problem, act } = useActing();
  const name = typed.trim();

  const create = (event: FormEvent) => {
    event.preventDefault();
    if (!name) return;
    void act(
      "create",
      () => store.create(name, look),
      (id) => {
        forget(typed);
        onMade(id);
      },
    );
  };
  const foot = (
    <footer className={styles.foot}>
      <Button size={36} onClick={onClose}>
        取消
      </Button>
      <Button size={36} type="submit" form={form} tone="main" disabled={!name || busy !== ""}>
        {busy ? "正在创建…" : "创建"}
      </Button>
    </footer>
  );
  return (
    <PhoneSheet label="创建新 Bot" title="创建新 Bot" width={440} low foot={foot} onClose={onClose}>
      <form id={form} className={styles.form} onSubmit={create}>
        <Avatar look={look} size={96} />
        <Field
          autoFocus
          className={styles.name}
          aria-label="名字"
          maxLength={24}
          placeholder="给你的 Bot 起个名字"
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <LookPicker
          {...look}
          onShape={(shape) => setLook({ ...look, shape })}
          onColor={(color) => setLook({ ...look, color })}
        />
        {problem && (
          <p className={styles.problem} role="alert">
            {problem}
          </p>
        )}
      </form>
    </PhoneSheet>
  );
}
