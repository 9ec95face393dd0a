/*
 * Draws the sheet of keyboard shortcuts from a fixed table, group by group. The one row that
 * depends on a preference, the one for sending, is swapped while rendering. Notes and caps pass
 * through systemKeys before they are shown, so the table itself is written with Mac symbols.
 */
import { useStore } from "../../app/store/store.ts";
import { IconButton } from "../kit/Button.tsx";
import { systemKeys } from "../kit/keyboard.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import styles from "./Shortcuts.module.css";

interface Shortcut {
  label: string;
  note?: string;
  keys: readonly string[];
}

/**
 * The table must hold this very object: the swap below finds the row by identity, and a copy with
 * the same content would stay as it is.
 */
const sending = { label: "发送", note: "⇧↩ 换行", keys: ["↩"] };
const sendingOnMod = { label: "发送", note: "↩ 换行", keys: ["⌘", "↩"] };

/**
 * Group names, the labels within a group and the caps within a row serve as React keys, so each
 * must be unique in its place.
 */
const keys: readonly { group: string; rows: readonly Shortcut[] }[] = [
  {
    group: "常用",
    rows: [
      { label: "搜索", keys: ["⌘", "K"] },
      { label: "在聊天或线程中查找", keys: ["⌘", "F"] },
      { label: "新建 Bot", keys: ["⌘", "N"] },
      { label: "新建群聊", keys: ["⌘", "⇧", "N"] },
      sending,
      { label: "打开侧栏里第 1–9 个对话", note: "按住 ⌘ 看编号", keys: ["⌘", "1–9"] },
      { label: "收起侧栏", keys: ["⌘", "\\"] },
      { label: "标为未读 / 已读", keys: ["⌘", "⇧", "U"] },
      { label: "设置", keys: ["⌘", ","] },
      { label: "键盘快捷键", keys: ["⌘", "/"] },
    ],
  },
  {
    group: "输入框",
    rows: [
      { label: "提到 Bot 或应用", keys: ["@"] },
      { label: "不回复这条了", note: "回复时", keys: ["esc"] },
    ],
  },
];

/** Lists the keys of the main window. */
export function Shortcuts({ onClose }: { onClose(): void }) {
  const [sendOnMod] = useStore(({ prefs }) => prefs.sendOnMod);
  return (
    <Sheet label="键盘快捷键" onClose={onClose}>
      <SheetFrame width={560}>
        <header className={styles.head}>
          <h2>键盘快捷键</h2>
          <IconButton name="close" label="关闭" onClick={onClose} />
        </header>
        {keys.map(({ group, rows }) => (
          <section key={group} className={styles.section}>
            <h3>{group}</h3>
            <ul>
              {rows.map((row) => {
                // With the preference on, ↩ to send and ⇧↩ for a new line become ⌘↩ to send and ↩
                // for a new line. The label is the same in both, so the list item keeps its key.
                const { label, note, keys: caps } = row === sending && sendOnMod ? sendingOnMod : row;
                return (
                  <li key={label}>
                    {label}
                    {note && <small>{systemKeys(note)}</small>}
                    <span className={styles.caps}>
                      {caps.map((cap) => (
                        <kbd key={cap}>{systemKeys(cap)}</kbd>
                      ))}
                    </span>
                  </li>
                );
              })}
            </ul>
          </section>
        ))}
      </SheetFrame>
    </Sheet>
  );
}
