import { type FormEvent, useId, useState } from "react";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { Stack } from "../../../src/renderer/ui/kit/Stack.tsx";
import { useWords } from "../../../src/renderer/ui/kit/words.ts";
import { cut } from "../../../src/shared/read.ts";
import { useStore } from "../../store/store.ts";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import styles from "./Making.module.css";

const longestName = 40;

/** Brings Bots together in one chat. */
export function NewRoom({
  first,
  onMade,
  onClose,
}: {
  first?: string;
  onMade(id: string): void;
  onClose(): void;
}) {
  const [candidates, store] = useStore(({ bots }) => bots.filter(({ room }) => !room));
  const [usually] = useState(() => ({
    name: "",
    members: first === undefined ? candidates.slice(0, 3).map(({ id }) => id) : [first],
  }));
  const form = useId();
  const [filled, fill, forget] = useWords(`new room ${first ?? ""}`, usually);
  const { members } = filled;
  const { busy, problem, act } = useActing();
  const chosen = candidates.filter(({ id }) => members.includes(id));
  const usual = chosen.map(({ name }) => name).join("、");

  const make = async () => {
    const id = await store.createRoom(
      filled.name.trim() || cut(usual, longestName),
      chosen.map(({ id }) => id),
    );
    forget(filled);
    return id;
  };
  const create = (event: FormEvent) => {
    event.preventDefault();
    if (chosen.length < 2) return;
    void act("create", make, onMade);
  };
  const toggle = (id: string) =>
    fill({
      ...filled,
      members: members.includes(id) ? members.filter((one) => one !== id) : [...members, id],
    });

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
      <Button size={36} type="submit" form={form} tone="main" disabled={chosen.length < 2 || busy !== ""}>
        {busy ? "正在建…" : "建群"}
      </Button>
    </footer>
  );
  return (
    <PhoneSheet label="新建群聊" title="新建群聊" width={440} low foot={foot} onClose={onClose}>
      <form id={form} className={styles.form} onSubmit={create}>
        <Stack looks={chosen.map(({ look }) => look)} size={88} />
        <Field
          className={styles.name}
          aria-label="群的名字"
          maxLength={longestName}
          placeholder={usual || "给群起个名字"}
          value={filled.name}
          onChange={({ target }) => fill({ ...filled, name: target.value })}
        />
        <fieldset className={styles.members} aria-label="群里有谁">
          {candidates.map(({ id, name, look }) => (
            <label key={id}>
              <input type="checkbox" checked={members.includes(id)} onChange={() => toggle(id)} />
              <Avatar look={look} size={28} />
              <span className={styles.member}>{name}</span>
              {members.includes(id) && <Icon name="check" size={16} />}
            </label>
          ))}
        </fieldset>
        <p className={styles.note}>
          发到群里的话，被 @ 到的 Bot 按顺序回；没 @ 谁就每个都问一遍，没什么要说的 Bot 会不出声。
        </p>
        {problem && (
          <p className={styles.problem} role="alert">
            {problem}
          </p>
        )}
      </form>
    </PhoneSheet>
  );
}
