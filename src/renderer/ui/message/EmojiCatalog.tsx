/*
 * Draws a searchable grid of emojis in titled sections, with a row of tabs above it while the
 * search field is blank. Each render has sectionsOf build the sections anew from the query and the
 * favorites, and the tabs and the grid both walk that one array. A tab finds its section by
 * position alone, so the nth child of the grid has to be the nth section. Picks go up through
 * onPick, while pins go straight to the favorites.
 */
import { useRef, useState } from "react";
import { searchEmoji } from "../../app/model/emojis.ts";
import { Icon } from "../kit/Icon.tsx";
import { type FavoriteEmojis, usePage, useSource } from "../kit/page.ts";
import { EmojiCell, type EmojiCellProps } from "./EmojiCell.tsx";
import styles from "./ReactPicker.module.css";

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
  // A Set keeps the order of insertion, so groups stand in the order of their first hit: hits from
  // groups A, B, A give A with two emojis, then B with one.
  const found = [...new Set(hits.map(({ group }) => group))].map((group): [string, string[]] => [
    group,
    hits.filter((hit) => hit.group === group).map(({ emoji }) => emoji),
  ]);
  // A query of nothing but spaces counts as blank, just as it does for the tabs below.
  if (query.trim()) return found;
  const own: [string, string[]][] = [
    ["常用", pinned()],
    ["最近", recent().slice(0, recentShown)],
  ];
  // An empty list of one's own is left out, so no tab or heading stands over nothing.
  return [...own.filter(([, emojis]) => emojis.length > 0), ...found];
}

/** All emojis by their groups, and a search among them. */
export function EmojiCatalog({ marked, onPick }: Pick<EmojiCellProps, "marked" | "onPick">) {
  const [query, setQuery] = useState("");
  const grid = useRef<HTMLDivElement>(null);
  const favorites = usePage().emojis;
  useSource(favorites);
  // Built once a render, so that each cell costs a lookup and not a scan of the list.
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
              <EmojiCell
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
