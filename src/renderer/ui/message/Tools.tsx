import { type CSSProperties, type MouseEvent, useState } from "react";
import { readable } from "../../app/model/text.ts";
import { IconButton } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { ReactPicker } from "./ReactPicker.tsx";
import { useRing } from "./ring.ts";
import styles from "./Tools.module.css";

interface ToolsProps {
  side: "bot" | "user";
  /** What "复制" copies. */
  text: string;
  /** The line's id. */
  id: string;
  /** The person's own emoji on the line. */
  reaction?: string;
  /** Given where the person may react; nothing takes the emoji back. */
  onReact?(emoji?: string): void;
  onReply(): void;
  /** The width of the reaction chips beside the part. */
  shifted?: number;
}

/** So far do reaction chips reach into the part. */
const overlap = 7.7;
/** What the picker and the menu need below their buttons. */
const pickerHeight = 140;
const menuHeight = 96;

/** As it reads on screen; a person's own words have no marks. */
const shown = (side: ToolsProps["side"], text: string): string => (side === "bot" ? readable(text) : text);

const copy = (text: string) => navigator.clipboard.writeText(text).catch(() => {});

/** Where something opens, and whether above that point. */
type Opening = Point & { up: boolean };

/** The tray of buttons beside a part of a message. */
export function Tools({ side, text, id, reaction, onReact, onReply, shifted = 0 }: ToolsProps) {
  const [menu, setMenu] = useState<Opening>();
  const [picker, setPicker] = useState<Opening>();
  const [ringed, focus] = useRing();
  const bot = side === "bot";
  const chips = Math.max(0, shifted - overlap);

  const openMenu = ({ currentTarget }: MouseEvent) => {
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
    const up = innerHeight - bottom < menuHeight;
    setMenu({ x: bot ? left : right, y: up ? top : bottom, up });
  };
  const openPicker = ({ currentTarget }: MouseEvent) => {
    const { left, top, bottom } = currentTarget.getBoundingClientRect();
    const up = innerHeight - bottom < pickerHeight;
    setPicker({ x: left, y: up ? top - 6 : bottom + 6, up });
  };
  return (
    <div
      className={styles.tray}
      role="toolbar"
      aria-label="这条消息的操作"
      style={{ "--chips": `${chips}px`, "--gap": `${Math.round(10 + chips)}px` } as CSSProperties}
      data-open={menu || picker || ringed ? "" : undefined}
      {...focus}
    >
      {onReact && (
        <IconButton
          name="smile"
          label="加个表情"
          side="top"
          aria-haspopup="dialog"
          aria-expanded={picker !== undefined}
          onPointerDown={(event) => picker && event.stopPropagation()}
          onClick={picker ? () => setPicker(undefined) : openPicker}
        />
      )}
      <IconButton name={bot ? "reply" : "forward"} label="回复" side="top" onClick={onReply} />
      <IconButton
        name="more"
        label="更多"
        side="top"
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onClick={openMenu}
      />
      {menu && (
        <PopMenu
          at={menu}
          side={menu.up ? "top" : "bottom"}
          align={bot ? "start" : "end"}
          label="更多"
          items={[
            { icon: "copy", label: "复制", run: () => copy(shown(side, text)) },
            { icon: "id", label: "复制消息 ID", run: () => copy(id) },
          ]}
          onClose={() => setMenu(undefined)}
        />
      )}
      {picker && onReact && (
        <ReactPicker
          at={picker}
          up={picker.up}
          marked={reaction ? [reaction] : []}
          onPick={(emoji) => onReact(emoji === reaction ? undefined : emoji)}
          onClose={() => setPicker(undefined)}
        />
      )}
    </div>
  );
}
