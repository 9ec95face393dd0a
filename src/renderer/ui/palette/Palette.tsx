import { useVirtualizer } from "@tanstack/react-virtual";
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useCallback,
  useId,
  useMemo,
  useRef,
  useState,
} from "react";
import { cut } from "../../../shared/read.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { plain } from "../../app/model/text.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useStore } from "../../app/store/store.ts";
import { Face } from "../entry/Face.tsx";
import { Icon } from "../kit/Icon.tsx";
import { composing } from "../kit/keyboard.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { fixedItems, type Group, hitItems, loadedItems, matching, type PaletteItem } from "./items.ts";
import styles from "./Palette.module.css";
import { useGatewaySearch, useLoadedSearch } from "./search.ts";
import { excerpt, marks, wordsOf } from "./text.ts";

export interface PaletteProps {
  onPanel: OnPanel;
  /** The person went to a chat: the narrow layout leaves the list. */
  onOpen?(): void;
  onClose(): void;
}

const order: readonly Group[] = ["Bot", "操作", "设置", "消息"];

/** A heading, or an item with its place among the items. */
type Line = { group: Group } | { item: PaletteItem; index: number };

const headHeight = 34;
const shortHeight = 44;
const tallHeight = 54;

const heightOf = (line: Line | undefined): number => {
  if (!line || "group" in line) return headHeight;
  return line.item.sub ? tallHeight : shortHeight;
};

/** Finds Bots, actions, settings and messages. */
export function Palette({ onPanel, onOpen, onClose }: PaletteProps) {
  const [written, write] = useState("");
  /** What is searched for: not what an input method is still composing. */
  const [text, setText] = useState("");
  const [picked, setPicked] = useState(0);
  const query = text.trim();
  const words = useMemo(() => wordsOf(text), [text]);
  const { answer, searching } = useGatewaySearch(query);
  const items = useItems(text, words, answer?.hits, onPanel);

  const lines = useMemo(
    () =>
      items.flatMap((item, index): Line[] =>
        item.group === items[index - 1]?.group ? [{ item, index }] : [{ group: item.group }, { item, index }],
      ),
    [items],
  );
  const list = useRef<HTMLDivElement>(null);
  const seen = useVirtualizer({
    count: lines.length,
    getScrollElement: () => list.current,
    estimateSize: (at) => heightOf(lines[at]),
    // A new function tells that the heights are others.
    getItemKey: useCallback((at: number) => keyOf(lines[at]), [lines]),
    overscan: 2,
    initialRect: { width: 612, height: 656 },
    paddingEnd: 8,
  });

  const search = (wanted: string) => {
    setText(wanted);
    setPicked(0);
    list.current?.scrollTo(0, 0);
  };

  const choose = useCallback(
    (item: PaletteItem | undefined) => {
      if (!item) return;
      onClose();
      item.run();
      if (item.group === "Bot" || item.group === "消息") onOpen?.();
    },
    [onClose, onOpen],
  );

  const pick = (index: number) => {
    setPicked(index);
    const at = lines.findIndex((line) => "item" in line && line.index === index);
    // The heading comes along with the first of its group.
    if (at > 0 && "group" in lines[at - 1]!) seen.scrollToIndex(at - 1, { align: "auto" });
    seen.scrollToIndex(at, { align: "auto" });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (composing(event)) return;
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (by && items.length > 0) pick((picked + by + items.length) % items.length);
    else if (event.key === "Enter") choose(items[picked]);
    else return;
    event.preventDefault();
  };

  const id = useId();
  const many = answer?.truncated === true && answer.hits.length >= 15;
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
                if (!(nativeEvent as InputEvent).isComposing) search(target.value);
              }}
              onCompositionEnd={({ currentTarget }) => search(currentTarget.value)}
              onKeyDown={onKeyDown}
            />
          </label>
          <div className={styles.list} ref={list} id={`${id}list`} role="listbox" aria-label="结果">
            {items.length === 0 && (
              <p className={styles.none} role="status">
                {searching ? "正在搜索…" : "无结果"}
              </p>
            )}
            <div className={styles.all} style={{ height: seen.getTotalSize() }}>
              {seen.getVirtualItems().map(({ index: at, key, start, size }) => {
                const line = lines[at];
                if (!line) return null;
                const place = { height: size, transform: `translateY(${start}px)` };
                if ("group" in line) {
                  return (
                    <div key={key} className={styles.group} style={place} role="presentation">
                      {line.group}
                      {line.group === "消息" && many && (
                        <small>只列出最相关的 25 条，多加一个词可以缩小范围</small>
                      )}
                      {line.group === "消息" && searching && <small>正在搜索…</small>}
                    </div>
                  );
                }
                const { item, index } = line;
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
                    onPointerMove={() => index === picked || setPicked(index)}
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

const keyOf = (line: Line | undefined): string => {
  if (!line) return "";
  return "group" in line ? line.group : line.item.key;
};

function useItems(
  text: string,
  words: readonly string[],
  hits: Parameters<typeof hitItems>[0] | undefined,
  onPanel: OnPanel,
): PaletteItem[] {
  const [shown, store] = useStore(({ bots, link, prefs }) => ({
    bots,
    ready: link.phase === "ready",
    guest: link.access === "limited",
    theme: prefs.theme,
  }));
  const typed = text.trim() !== "";
  const loaded = useLoadedSearch(words, typed && !hits);
  const fixed = useMemo(() => fixedItems(shown, store, onPanel), [shown, store, onPanel]);
  const messages = useMemo(() => {
    const roster = rosterOf(shown.bots);
    return hits ? hitItems(hits, roster, store.snapshot(), store) : loadedItems(loaded, roster, store);
  }, [hits, loaded, shown.bots, store]);
  return useMemo(() => {
    const found = matching(typed ? [...fixed.always, ...fixed.searched] : fixed.always, text);
    const all = typed ? [...found, ...messages] : found;
    return order.flatMap((group) => all.filter((item) => item.group === group));
  }, [fixed, messages, text, typed]);
}

const Item = memo(function Item({ item, words }: { item: PaletteItem; words: readonly string[] }) {
  const { bot, icon = "gear", title, sub, checked } = item;
  return (
    <>
      {bot ? (
        <Face bot={bot} size={28} />
      ) : (
        <span className={styles.icon}>
          <Icon name={icon} size={15} />
        </span>
      )}
      <span className={styles.words}>
        <span className={styles.title}>
          {typeof title === "string" ? (
            title
          ) : "message" in title ? (
            <Marked text={excerpt(plain(title.message), words)} words={words} />
          ) : (
            <Trail parts={title} />
          )}
        </span>
        {sub && <span className={styles.sub}>{sub}</span>}
      </span>
      {checked && <Icon name="check" />}
    </>
  );
});

/** Where a setting stands. */
const Trail = ({ parts }: { parts: readonly string[] }): ReactNode => (
  <span className={styles.trail}>
    {parts.map((part, index) => (
      <span key={part}>
        {part}
        {index < parts.length - 1 && <Icon name="chevron" size={11} />}
      </span>
    ))}
  </span>
);

/** As much of a message as a row may show. */
const longest = 120;

const Marked = ({ text, words }: { text: string; words: readonly string[] }): ReactNode =>
  marks(cut(text, longest), words).map(({ text, hit }, index) =>
    hit ? <mark key={index}>{text}</mark> : <span key={index}>{text}</span>,
  );
