import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { searchEmoji } from "../../app/model/emojis.ts";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useFocusBack, useLayer } from "../kit/layers.ts";
import type { Point } from "../kit/Menu.tsx";
import { type FavoriteEmojis, usePage, useSource } from "../kit/page.ts";
import styles from "./ReactPicker.module.css";

export interface ReactPickerProps {
  /** The corner at which the picker opens, in window coordinates. */
  at: Point;
  /** Opens above that point. */
  up?: boolean;
  /** The emojis that show as chosen. */
  marked: readonly string[];
  onPick(emoji: string): void;
  /** Runs after a pick too. */
  onClose(): void;
}

const wholeHeight = 340;

/** Five emojis at hand, and all of them one press further. */
export function ReactPicker({ at, up = false, marked, onPick, onClose }: ReactPickerProps) {
  const favorites = usePage().emojis;
  const [all, setAll] = useState(false);
  const [bar] = useState(favorites.bar);
  const box = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  const takes = useLayer("question");
  useFocusBack();
  useLayoutEffect(() => box.current!.focus({ preventScroll: true }), []);

  useEffect(() => {
    const key = (event: KeyboardEvent) => {
      if (event.key === "Escape" && takes({ reason: "escape-key", event })) {
        event.preventDefault();
        close.current();
      }
    };
    const press = (event: PointerEvent) => {
      const outside = !box.current?.contains(event.target as Node);
      if (outside && takes({ reason: "outside-press", event })) close.current();
    };
    addEventListener("keydown", key);
    // Not for the press that has just opened the picker.
    const timer = setTimeout(() => addEventListener("pointerdown", press));
    return () => {
      clearTimeout(timer);
      removeEventListener("keydown", key);
      removeEventListener("pointerdown", press);
    };
  }, [takes]);

  const pick = (emoji: string) => {
    onPick(emoji);
    onClose();
  };
  const width = all ? 300 : 47 + 35 * bar.length;
  const height = all ? wholeHeight : 0;
  const left = Math.max(8, Math.min(at.x, innerWidth - width - 8));
  // The whole of them may need more room than there is on that side.
  const away = Math.max(8, Math.min(up ? innerHeight - at.y : at.y, innerHeight - height - 8));
  return createPortal(
    <div
      ref={box}
      className={styles.picker}
      role="dialog"
      aria-label="选一个表情"
      tabIndex={-1}
      style={{ width, left, [up ? "bottom" : "top"]: away }}
    >
      {all ? (
        <Catalog marked={marked} onPick={pick} />
      ) : (
        <div className={styles.bar}>
          {bar.map((emoji) => (
            <Cell key={emoji} emoji={emoji} marked={marked} onPick={pick} />
          ))}
          <IconButton name="smilePlus" label="更多表情" size={34} side="top" onClick={() => setAll(true)} />
        </div>
      )}
    </div>,
    document.body,
  );
}

interface CellProps {
  emoji: string;
  marked: readonly string[];
  onPick(emoji: string): void;
  /** Given where a right click pins the emoji. */
  pinned?: boolean;
  onPin?(emoji: string): void;
}

const Cell = ({ emoji, marked, onPick, pinned, onPin }: CellProps) => (
  <button
    type="button"
    className={styles.cell}
    aria-label={`回应 ${emoji}`}
    aria-pressed={marked.includes(emoji)}
    title={pinned === undefined ? undefined : pinned ? "已固定到常用 · 右键取消" : "右键固定到常用"}
    onClick={() => onPick(emoji)}
    onContextMenu={(event) => {
      event.preventDefault();
      onPin?.(emoji);
    }}
  >
    {emoji}
  </button>
);

const recentShown = 24;
const icons: Readonly<Record<string, string>> = {
  常用: "📌",
  最近: "🕘",
  表情: "😀",
  手势: "👍",
  爱心: "❤️",
  物品: "🎉",
  符号: "✅",
};

/** The emojis found, by their group; one's own stand first while nothing is searched for. */
function sectionsOf(query: string, { pinned, recent }: FavoriteEmojis): [title: string, emojis: string[]][] {
  const hits = searchEmoji(query);
  const found = [...new Set(hits.map(({ group }) => group))].map((group): [string, string[]] => [
    group,
    hits.filter((hit) => hit.group === group).map(({ emoji }) => emoji),
  ]);
  if (query.trim()) return found;
  const own: [string, string[]][] = [
    ["常用", pinned()],
    ["最近", recent().slice(0, recentShown)],
  ];
  return [...own.filter(([, emojis]) => emojis.length > 0), ...found];
}

function Catalog({ marked, onPick }: Pick<CellProps, "marked" | "onPick">) {
  const [query, setQuery] = useState("");
  const grid = useRef<HTMLDivElement>(null);
  const favorites = usePage().emojis;
  useSource(favorites);
  const pins = new Set(favorites.pinned());
  const sections = sectionsOf(query, favorites);
  return (
    <>
      <label className={styles.search}>
        <Icon name="search" size={14} />
        <input
          // biome-ignore lint/a11y/noAutofocus: the person has just asked for the search
          autoFocus
          placeholder="搜索表情"
          aria-label="搜索表情"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </label>
      {!query.trim() && (
        <div className={styles.tabs} role="toolbar" aria-label="表情分类">
          {sections.map(([title], index) => (
            <button
              key={title}
              type="button"
              aria-label={title}
              title={title}
              onClick={() => grid.current?.children[index]?.scrollIntoView()}
            >
              {icons[title]}
            </button>
          ))}
        </div>
      )}
      <div className={styles.grid} ref={grid}>
        {sections.map(([title, emojis]) => (
          <section key={title} aria-label={title}>
            <h3>{title}</h3>
            {emojis.map((emoji) => (
              <Cell
                key={emoji}
                emoji={emoji}
                marked={marked}
                onPick={onPick}
                pinned={pins.has(emoji)}
                onPin={favorites.togglePin}
              />
            ))}
          </section>
        ))}
        {sections.length === 0 && <p>没有找到表情</p>}
      </div>
    </>
  );
}
