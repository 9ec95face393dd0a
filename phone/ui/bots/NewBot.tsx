import { type FormEvent, useId, useState } from "react";
import { colorNames, pickable } from "../../../src/renderer/app/model/looks.ts";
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
  const [first] = useState(() => ({ name: "", look: { shape: pick(pickable), color: pick(colorNames) } }));
  const form = useId();
  const [chosen, choose, forget] = useWords("new Bot", first);
  const { busy, problem, act } = useActing();
  const { look } = chosen;
  const name = chosen.name.trim();

  const create = (event: FormEvent) => {
    event.preventDefault();
    if (!name) return;
    void act(
      "create",
      async () => {
        const id = await store.create(name, look);
        forget(chosen);
        return id;
      },
      onMade,
    );
  };
  const foot = (
    <footer className={styles.foot}>
      <Button
        size={36}
        onClick={() => {
          forget();
          onClose();
        }}
      >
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
          value={chosen.name}
          onChange={({ target }) => choose({ name: target.value, look })}
        />
        <LookPicker
          {...look}
          onShape={(shape) => choose({ ...chosen, look: { ...look, shape } })}
          onColor={(color) => choose({ ...chosen, look: { ...look, color } })}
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
