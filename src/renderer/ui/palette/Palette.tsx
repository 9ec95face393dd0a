/*
 * Shows a search field over a list of results and runs the one that is chosen. Typed text goes
 * through a search text and its words to useItems, whose items useRows turns into placed rows,
 * group headings among them. The keyboard and the pointer both change one chosen key, from which
 * the picked index is worked out anew on each render. Focus stays in the field, which tells
 * assistive technology of the picked row by its id.
 */
import { type KeyboardEvent, useId, useMemo, useRef, useState } from "react";
import type { OnPanel } from "../../app/panel.ts";
import { Icon } from "../kit/Icon.tsx";
import { composing } from "../kit/keyboard.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { Item } from "./Item.tsx";
import type { PaletteItem } from "./items.ts";
import styles from "./Palette.module.css";
import { wordsOf } from "./text.ts";
import { useItems } from "./useItems.ts";
import { useRows } from "./useRows.ts";

interface PaletteProps {
  onPanel: OnPanel;
  /** The person went to a chat: the narrow layout leaves the list. */
  onOpen?(): void;
  onClose(): void;
}

const onlyRecent = "没连上，只找了最近的消息";

/** Finds Bots, actions, settings and messages. */
export function Palette({ onPanel, onOpen, onClose }: PaletteProps) {
  // What the field shows. It follows every change, even during composition, or the controlled
  // input would lose what is being composed.
  const [written, write] = useState("");
  /** What is searched for: not what an input method is still composing. */
  const [text, setText] = useState("");
  // A key and not an index, as results may arrive above the chosen one. A key that is not among
  // the items gives -1, which becomes 0, the first row.
  const [chosen, setChosen] = useState("");
  const words = useMemo(() => wordsOf(text), [text]);
  const { items, searching, alone, many } = useItems(text, words, onPanel);
  const list = useRef<HTMLDivElement>(null);
  const rows = useRows(list, items);
  // More is found while they look at one: that stays chosen.
  const picked = Math.max(
    0,
    items.findIndex(({ key }) => key === chosen),
  );

  // A new search drops the earlier choice and scrolls back, so that the first result is both
  // picked and in view.
  const search = (wanted: string) => {
    setText(wanted);
    setChosen("");
    rows.toStart();
  };

  const choose = (item: PaletteItem | undefined) => {
    // Enter with no results ends up here, as the picked index is 0 even for an empty list.
    if (!item) return;
    // Closing comes first because an item's run counts on the palette being closed; it may open a
    // panel of its own.
    onClose();
    item.run();
    if (item.group === "Bot" || item.group === "消息") onOpen?.();
  };

  // For the arrow keys, which can reach a row out of view. Hovering sets the key alone, so the
  // list doesn't move under the pointer.
  const pick = (index: number) => {
    setChosen(items[index]!.key);
    rows.show(index);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrows belong to it and must not choose a
    // result.
    if (composing(event)) return;
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // The length is added because a remainder keeps its sign in JavaScript. With 5 items, up from
    // 0 gives (0 - 1 + 5) % 5 = 4, and down from 4 gives 0. An empty list is kept out, since a
    // remainder by 0 is NaN.
    if (by && items.length > 0) pick((picked + by + items.length) % items.length);
    else if (event.key === "Enter") choose(items[picked]);
    else return;
    // Reached only by keys that were handled; the others keep their usual effect in the field.
    event.preventDefault();
  };

  const id = useId();
  return (
    <Sheet label="搜索" onClose={onClose}>
      <SheetFrame width={612}>
        <div className={styles.palette}>
          <label className={styles.search}>
            <Icon name="search" size={18} />
            <input
              // biome-ignore lint/a11y/noAutofocus: the palette is there to type in
              autoFocus
              type="text"
              role="combobox"
              placeholder="搜索 Bot、聊天、设置…"
              aria-label="搜索"
              aria-expanded
              aria-controls={`${id}list`}
              aria-activedescendant={items.length > 0 ? `${id}${picked}` : undefined}
              autoComplete="off"
              spellCheck={false}
              value={written}
              onChange={({ target, nativeEvent }) => {
                write(target.value);
                // Half-composed text is shown but not searched for; the end of the composition
                // starts that search.
                if (!(nativeEvent as InputEvent).isComposing) search(target.value);
              }}
              onCompositionEnd={({ currentTarget }) => search(currentTarget.value)}
              onKeyDown={onKeyDown}
            />
          </label>
          <div
            className={styles.list}
            ref={list}
            id={`${id}list`}
            role="listbox"
            aria-label="结果"
            onScroll={rows.onScroll}
          >
            {items.length === 0 && (
              <p className={styles.none} role="status">
                {searching ? "正在搜索…" : alone ? `无结果，${onlyRecent}` : "无结果"}
              </p>
            )}
            <div className={styles.all} style={{ height: rows.height }}>
              {rows.drawn.map(({ row, key, place }) => {
                if ("group" in row) {
                  return (
                    <div key={key} className={styles.group} style={place} role="presentation">
                      {row.group}
                      {row.group === "消息" && many && (
                        <small>只列出最相关的 25 条，多加一个词可以缩小范围</small>
                      )}
                      {row.group === "消息" && searching && <small>正在搜索…</small>}
                      {row.group === "消息" && alone && <small>{onlyRecent}</small>}
                    </div>
                  );
                }
                // This index counts items without the headings, so it can be compared with the
                // picked one and makes the same id that the field points to.
                const { item, index } = row;
                return (
                  // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
                  // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the keys
                  <div
                    key={key}
                    id={id + index}
                    className={styles.place}
                    style={place}
                    role="option"
                    aria-selected={index === picked}
                    aria-setsize={items.length}
                    aria-posinset={index + 1}
                    onPointerMove={() => item.key === chosen || setChosen(item.key)}
                    onPointerDown={(event) => event.preventDefault()}
                    onClick={() => choose(item)}
                  >
                    <Item item={item} words={words} />
                  </div>
                );
              })}
            </div>
          </div>
        </div>
      </SheetFrame>
    </Sheet>
  );
}
