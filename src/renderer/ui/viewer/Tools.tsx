/*
 * Draws the viewer's controls: the bar at the top, the arrows beside the item, and the tools for
 * marking. They hold no state; what they show comes from props and each press goes back through a
 * callback. The marking tools hand change a function that turns the current markup into the next.
 */
import { Button, IconButton } from "../kit/Button.tsx";
import { Hint } from "../kit/Hint.tsx";
import { systemKeys } from "../kit/keyboard.ts";
import type { MediaItem } from "../message/visuals.ts";
import { chooseTool, clearMarks, type Markup, undo } from "./markup.ts";
import styles from "./Tools.module.css";

interface TopBarProps {
  item: MediaItem;
  /** How many marks there are. */
  marks: number;
  /**
   * Also sets the pressed state of the marking button, which both begins and ends marking.
   */
  marking: boolean;
  /** Given where the item can be marked. */
  onMark?(): void;
  /**
   * 1 is the size without zoom. Only above it does the button that resets the zoom appear, with
   * 1.5 shown as 150%.
   */
  scale: number;
  onReset(): void;
  /**
   * Left out when the item can't be saved; the button is then not drawn.
   */
  onSave?(): void;
  saving: boolean;
  onClose(): void;
}

/**
 * Marking is asked about first, so the number of waiting marks is told only while the tools are
 * put away.
 */
function hintOf(marks: number, marking: boolean): string {
  if (marking) return "收起标注（标好的先留着，关掉窗口就没了）";
  if (marks > 0) return `接着标注：还有 ${marks} 处没发`;
  return "标注图片：点一下加评论，拖一下框出一块，按住 Shift 拖是画笔";
}

/**
 * The number of unsent marks shows only when not marking. The small figure is hidden from screen
 * readers because the button's label already says it. Saving disables its button, so a second save
 * can't be started from here meanwhile.
 */
export const TopBar = ({ item, marks, marking, scale, saving, ...on }: TopBarProps) => (
  <header className={styles.top} data-drag data-ground>
    {on.onMark && (
      <span className={styles.mark} data-on={marking || undefined}>
        <IconButton
          name="pin"
          size={32}
          label={marks > 0 && !marking ? `标注（${marks} 处没发）` : "标注"}
          hint={hintOf(marks, marking)}
          aria-pressed={marking}
          onClick={on.onMark}
        />
        {marks > 0 && !marking && <i aria-hidden="true">{marks}</i>}
      </span>
    )}
    {scale > 1 && (
      <Hint label="恢复原大小（0）" side="bottom">
        <Button size={28} tone="bare" className={styles.scale} onClick={on.onReset}>
          {Math.round(scale * 100)}%
        </Button>
      </Hint>
    )}
    {on.onSave && (
      <IconButton
        name="download"
        size={32}
        label={item.kind === "video" ? "存储视频" : "存储图片"}
        hint="存下来"
        disabled={saving}
        onClick={on.onSave}
      />
    )}
    <IconButton name="close" size={32} label="关闭" hint="关闭（esc）" onClick={on.onClose} />
  </header>
);

/** The ways to the items before and after, at the stage's edges. */
export const Around = ({ onGo }: { onGo(step: 1 | -1): void }) => (
  <>
    <IconButton
      name="back"
      size={40}
      label="上一个"
      side="right"
      className={styles.before}
      onClick={() => onGo(-1)}
    />
    <IconButton
      name="chevron"
      size={40}
      label="下一个"
      side="left"
      className={styles.after}
      onClick={() => onGo(1)}
    />
  </>
);

interface ToolsProps {
  /**
   * pen picks between the two tools, so exactly one of their buttons is pressed. Undo and clear
   * are drawn only when there are marks.
   */
  marked: Markup;
  /**
   * Takes a function of the markup, which is why undo and clearMarks can be passed as they are,
   * while chooseTool needs a wrapper for its second argument.
   */
  change(next: (markup: Markup) => Markup): void;
}

/** What marks are made with. */
export const Tools = ({ marked: { marks, pen }, change }: ToolsProps) => (
  <div className={styles.tools} role="toolbar" aria-label="标注">
    <Button
      size={28}
      tone="bare"
      icon="thread"
      aria-pressed={!pen}
      onClick={() => change((now) => chooseTool(now, false))}
    >
      评论
    </Button>
    <Button
      size={28}
      tone="bare"
      icon="pencil"
      aria-pressed={pen}
      onClick={() => change((now) => chooseTool(now, true))}
    >
      画笔
    </Button>
    {marks.length > 0 && (
      <>
        <hr />
        <Hint label={systemKeys("撤销上一处（⌘Z）")}>
          <Button size={28} tone="bare" onClick={() => change(undo)}>
            撤销
          </Button>
        </Hint>
        <Button size={28} tone="bare" onClick={() => change(clearMarks)}>
          全部清除
        </Button>
      </>
    )}
  </div>
);
