import { useMemo, useRef, useState } from "react";
import { cut } from "../../../shared/read.ts";
import { useStore } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { Stack } from "../kit/Stack.tsx";
import { useWords } from "../kit/words.ts";
import { leadTo } from "./lead.ts";
import styles from "./Making.module.css";

interface NewRoomProps {
  /** The only member that is chosen at first. */
  first?: string;
  onClose(): void;
}

const most = 6;

/** Brings Bots together in one chat. */
export function NewRoom({ first, onClose }: NewRoomProps) {
  const [all, store] = useStore(({ bots }) => bots);
  const candidates = useMemo(() => all.filter(({ room }) => !room), [all]);
  const [start] = useState(() => ({
    name: "",
    members: first === undefined ? candidates.slice(0, 3).map(({ id }) => id) : [first],
  }));
  const [begun, write, forget] = useWords(`new room ${first ?? ""}`, start);
  const { name, members } = begun;
  const { busy, problem, act } = useActing();
  const field = useRef<HTMLInputElement>(null);
  const chosen = candidates.filter(({ id }) => members.includes(id));
  const usual = chosen.map((bot) => bot.name).join("、");

  const make = async () => {
    const called = name.trim() || cut(usual, 40);
    const members = chosen.map(({ id }) => id);
    const id = await store.createRoom(called, members);
    if (!field.current) forget(begun);
    return id;
  };
  const end = () => {
    forget();
    onClose();
  };
  const create = () =>
    act("create", make, (id) => {
      leadTo(store, id, name, field.current?.value);
      end();
    });
  const toggle = (id: string) =>
    write(({ members, ...rest }) => ({
      ...rest,
      members: members.includes(id) ? members.filter((one) => one !== id) : [...members, id],
    }));

  return (
    <Sheet label="新建群聊" onClose={onClose}>
      <SheetFrame width={440}>
        <form
          className={styles.form}
          onSubmit={(event) => {
            event.preventDefault();
            if (chosen.length >= 2) void create();
          }}
        >
          <header>
            <h1>新建群聊</h1>
            <CloseButton />
          </header>
          <div className={styles.view}>
            <Stack looks={chosen.map(({ look }) => look)} size={88} />
            <Field
              ref={field}
              autoFocus
              aria-label="群的名字"
              maxLength={busy ? undefined : 40}
              value={name}
              placeholder={usual || "给群起个名字"}
              onChange={({ target }) => write((now) => ({ ...now, name: target.value }))}
            />
          </div>
          <fieldset className={styles.members} aria-label="群里有谁">
            {candidates.map(({ id, name: called, look }) => {
              const on = members.includes(id);
              return (
                <label key={id} data-on={on || undefined}>
                  <input
                    type="checkbox"
                    checked={on}
                    disabled={!on && chosen.length >= most}
                    onChange={() => toggle(id)}
                  />
                  <Avatar look={look} size={28} />
                  <span className={styles.called}>{called}</span>
                  {on && <Icon name="check" size={15} />}
                </label>
              );
            })}
          </fieldset>
          <p className={styles.note}>
            选 2 到 6 个 Bot。群里的话每个 Bot 都会同时看到，跟自己有关的才回；@
            谁或者回复谁的消息，就只叫它。
          </p>
          {problem && (
            <p className={styles.problem} role="alert">
              {problem}
            </p>
          )}
          <footer>
            <Button onClick={end}>取消</Button>
            <Button type="submit" tone="main" disabled={chosen.length < 2 || busy !== ""}>
              {busy ? "正在建…" : "建群"}
            </Button>
          </footer>
        </form>
      </SheetFrame>
    </Sheet>
  );
}
