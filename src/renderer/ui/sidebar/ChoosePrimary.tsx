import { type KeyboardEvent, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { intoView } from "../kit/into-view.ts";
import { composing } from "../kit/keyboard.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import styles from "./ChoosePrimary.module.css";

interface ChoosePrimaryProps {
  /** The candidates. */
  bots: readonly Bot[];
  onClose(): void;
  onPick(id: string): Promise<void>;
}

export function ChoosePrimary({ bots, onClose, onPick }: ChoosePrimaryProps) {
  const [search, setSearch] = useState("");
  const [picked, setPicked] = useState<string>();
  const { busy, problem, act } = useActing();

  const needle = search.trim().toLowerCase();
  const found = bots.filter(({ name }) => name.toLowerCase().includes(needle));
  const chosen = found.find(({ id }) => id === picked)?.id;

  const confirm = (id = chosen) =>
    id === undefined ? undefined : void act("choose", () => onPick(id), onClose, "没换成");

  const step = (event: KeyboardEvent) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!by || composing(event) || found.length === 0) return;
    event.preventDefault();
    const at = found.findIndex(({ id }) => id === picked);
    const next = at < 0 && by < 0 ? found.length - 1 : (at + by + found.length) % found.length;
    setPicked(found[next]!.id);
  };

  return (
    <Sheet label="选择主 Bot" onClose={onClose}>
      <SheetFrame width={360} className={styles.frame}>
        <h2>选择主 Bot</h2>
        <Field
          autoFocus
          type="search"
          placeholder="搜索"
          aria-label="搜索"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          onKeyDown={step}
          onEnter={() => confirm()}
        />
        <div className={styles.list}>
          {found.map(({ id, name, look }) => (
            <button
              key={id}
              type="button"
              className={styles.bot}
              aria-pressed={id === picked}
              ref={id === picked ? intoView : undefined}
              onClick={() => setPicked(id)}
              onDoubleClick={() => confirm(id)}
            >
              <Avatar look={look} size={24} />
              <span>{name}</span>
              {id === picked && <Icon name="check" />}
            </button>
          ))}
          {found.length === 0 && <p className={styles.none}>没有找到</p>}
        </div>
        {problem && (
          <p className={styles.error} role="alert">
            {problem}
          </p>
        )}
        <footer>
          <Button onClick={onClose}>取消</Button>
          <Button tone="main" disabled={chosen === undefined || busy !== ""} onClick={() => confirm()}>
            {busy ? "正在换…" : "确认"}
          </Button>
        </footer>
      </SheetFrame>
    </Sheet>
  );
}
