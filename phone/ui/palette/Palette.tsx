import { useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { composing } from "../../../src/renderer/ui/kit/keyboard.ts";
import { isOwner } from "../../../src/shared/link.ts";
import { useStore } from "../../store/store.ts";
import type { OnChat, OnPanel } from "../app/panel.ts";
import { Face } from "../kit/Face.tsx";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import { type Entry, entriesOf } from "./entries.ts";
import styles from "./Palette.module.css";

interface PaletteProps {
  onPanel: OnPanel;
  onChat: OnChat;
  onClose(): void;
}

const nameOf = ({ group, key }: Entry): string => `${group} ${key}`;

/** Finds chats, words, actions and settings. */
export function Palette({ onPanel, onChat, onClose }: PaletteProps) {
  const [state, store] = useStore(({ bots, lines, selection, defaultId, prefs, link }) => ({
    bots,
    lines,
    selection,
    defaultId,
    prefs,
    ready: link.phase === "ready",
    member: !isOwner(link),
  }));
  const [typed, setTyped] = useState("");
  /** By what it is: the list changes while one reads it. */
  const [picked, pick] = useState<string>();
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const query = typed.trim().toLowerCase();

  const entries = useMemo(
    () => entriesOf(state, query, { store, onPanel, onChat }),
    [state, query, store, onPanel, onChat],
  );

  const at =
    entries.length > 0
      ? Math.max(
          0,
          entries.findIndex((entry) => nameOf(entry) === picked),
        )
      : -1;
  const run = (entry?: Entry) => {
    if (!entry) return;
    onClose();
    entry.run();
  };
  useLayoutEffect(() => {
    list.current?.querySelectorAll("[role=option]")[at]?.scrollIntoView({ block: "nearest" });
  }, [at]);

  return (
    <PhoneSheet label="搜索" width={560} onClose={onClose}>
      <div className={styles.search}>
        <Field
          autoFocus
          role="combobox"
          aria-expanded
          aria-controls={id}
          aria-activedescendant={at >= 0 ? `${id}${at}` : undefined}
          aria-label="搜索"
          placeholder="搜索 Bot、聊天、设置…"
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value);
            pick(undefined);
          }}
          onKeyDown={(event) => {
            const step = { ArrowDown: 1, ArrowUp: entries.length - 1 }[event.key];
            if (composing(event) || !step || entries.length === 0) return;
            event.preventDefault();
            pick(nameOf(entries[(at + step) % entries.length]!));
          }}
          onEnter={() => run(entries[at])}
        />
      </div>
      <div role="listbox" id={id} aria-label="搜索结果" ref={list}>
        {entries.map((entry, index) => (
          <div key={nameOf(entry)} role="presentation">
            {entry.group !== entries[index - 1]?.group && <p className={styles.group}>{entry.group}</p>}
            <button
              type="button"
              role="option"
              id={`${id}${index}`}
              tabIndex={-1}
              className={styles.entry}
              aria-selected={index === at}
              onPointerMove={() => index !== at && pick(nameOf(entry))}
              onClick={() => run(entry)}
            >
              <span className={styles.face}>
                {entry.bot ? <Face bot={entry.bot} size={18} /> : <span className={styles.plain} />}
              </span>
              <span className={styles.label}>{entry.label}</span>
              {entry.hint && <span className={styles.hint}>{entry.hint}</span>}
            </button>
          </div>
        ))}
        {entries.length === 0 && <p className={styles.none}>没有找到</p>}
      </div>
    </PhoneSheet>
  );
}
