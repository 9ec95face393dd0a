import { useRef, useState } from "react";
import { colorNames, type Look, pickable } from "../../app/model/looks.ts";
import { useOps } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { useWords } from "../kit/words.ts";
import { LookPicker } from "./LookPicker.tsx";
import { leadTo } from "./lead.ts";
import styles from "./Making.module.css";
import { PickRole } from "./PickRole.tsx";
import { type Role, roleBlueprint } from "./roles.ts";

/** One of a list, each as likely as the next. */
const pick = <T,>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!;

interface Begun {
  role?: Role;
  look: Pick<Look, "shape" | "color">;
  /** As the person calls it, whatever its job is. */
  called?: string;
}

/** Makes a Bot, from nothing or with a job. */
export function NewBot({ onClose }: { onClose(): void }) {
  const store = useOps();
  const [first] = useState<Begun>(() => ({ look: { shape: pick(pickable), color: pick(colorNames) } }));
  const [begun, write, forget] = useWords("new Bot", first);
  const { role, look, called } = begun;
  const name = called ?? role?.name ?? "";
  const [picking, setPicking] = useState(!called);
  const { busy, problem, note, act, tell } = useActing();
  const field = useRef<HTMLInputElement>(null);

  const change = (part: Partial<Begun>) => write((now) => ({ ...now, ...part }));
  const choose = (next?: Role) => {
    change({ role: next, look: next?.look ?? look, called: called || undefined });
    setPicking(false);
  };

  const make = async () => {
    const called = name.trim();
    const { id, problems } = role
      ? await store.installTemplate(roleBlueprint(role, called, look))
      : { id: await store.create(called, look), problems: [] };
    const lacking = problems.length > 0 ? `建好了，但有几样没弄好：${problems.join("；")}` : "";
    // Whoever has closed the dialog reads it in the Bot's chat.
    if (lacking) store.fault(id, lacking);
    if (!field.current) forget(begun);
    return { id, lacking };
  };
  const end = () => {
    forget();
    onClose();
  };
  const create = () =>
    act("create", make, ({ id, lacking }) => {
      leadTo(store, id, name, field.current?.value);
      if (lacking) tell(lacking);
      else end();
    });

  return (
    <Sheet label="创建新 Bot" onClose={note ? end : onClose}>
      <SheetFrame width={560}>
        <form
          className={styles.form}
          onSubmit={(event) => {
            event.preventDefault();
            if (name.trim() && !note) void create();
          }}
        >
          <header>
            <h1>创建新 Bot</h1>
            <CloseButton />
          </header>
          {picking ? (
            <PickRole onPick={choose} />
          ) : (
            <div className={styles.view}>
              {role && (
                <p className={styles.about}>
                  <span className={styles.job}>{aboutRole(role)}</span>
                  {!note && (
                    <Button size={28} onClick={() => setPicking(true)}>
                      换一个
                    </Button>
                  )}
                </p>
              )}
              <Avatar look={look} size={80} />
              <Field
                ref={field}
                autoFocus
                aria-label="名字"
                maxLength={busy ? undefined : 24}
                value={name}
                placeholder="给你的 Bot 起个名字"
                onChange={({ target }) => change({ called: target.value })}
              />
              <LookPicker
                {...look}
                onShape={(shape) => change({ look: { ...look, shape } })}
                onColor={(color) => change({ look: { ...look, color } })}
              />
              {problem && (
                <p className={styles.problem} role="alert">
                  {problem}
                </p>
              )}
              {note && (
                <p className={styles.note} role="status">
                  {note}
                </p>
              )}
            </div>
          )}
          <footer>
            <Button onClick={end}>{note ? "好" : "取消"}</Button>
            {!picking && !note && (
              <Button type="submit" tone="main" disabled={!name.trim() || busy !== ""}>
                {busy ? "正在创建…" : "创建"}
              </Button>
            )}
          </footer>
        </form>
      </SheetFrame>
    </Sheet>
  );
}

const aboutRole = ({ title, routine, needs }: Role): string =>
  `模板：${title}${routine ? `，带一个例行「${routine.name}」（先关着，想用再打开）` : ""}${needs ? `。${needs}` : ""}`;
