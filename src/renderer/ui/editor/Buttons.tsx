import { type MouseEvent, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { IconButton, type IconButtonProps } from "../kit/Button.tsx";
import type { IconName } from "../kit/Icon.tsx";
import { type MenuItem, type Point, PopMenu } from "../kit/Menu.tsx";
import styles from "./Buttons.module.css";

export interface SlashCommand {
  /** What is typed after "/", in lower case. */
  name: string;
  label: string;
  icon: IconName;
  run(): void;
}

interface MoreProps {
  commands?: readonly SlashCommand[];
  onFiles(files: File[]): void;
  /** Adds a picture of a part of the screen; a phone has none to give. */
  onCapture?(): void;
  /** The person shows the Bot how something is done; a room has no computer for that. */
  onTeach?(): void;
}

/** What else can go with a message, and what else can be done in the chat. */
export function More({ commands = [], onFiles, onCapture, onTeach }: MoreProps) {
  const [menu, setMenu] = useState<Point>();
  const picker = useRef<HTMLInputElement>(null);
  /** The press on the button that closes the menu must not open it again. */
  const pressed = useRef(false);
  const button = useRef<Element>(null);
  const place = useCallback(() => {
    const { left, top } = button.current!.getBoundingClientRect();
    setMenu({ x: left, y: top });
  }, []);
  const open = ({ currentTarget, detail }: MouseEvent) => {
    button.current = currentTarget;
    if (pressed.current && detail < 2) setMenu(undefined);
    else place();
    pressed.current = false;
  };
  // The menu takes the focus, and with it a phone's keyboard away: the composer then stands elsewhere.
  const shown = menu !== undefined;
  useEffect(() => {
    const around = shown && button.current?.closest("main");
    if (!around) return;
    const observer = new ResizeObserver(place);
    observer.observe(around);
    return () => observer.disconnect();
  }, [shown, place]);
  const items: MenuItem[] = [
    { icon: "attach", label: "添加文件或图片", run: () => picker.current?.click() },
    ...(onCapture ? [{ icon: "capture", label: "框选屏幕上的一块", run: onCapture } as const] : []),
    ...(onTeach ? [{ icon: "teach", label: "教它做一件事", run: onTeach } as const] : []),
    ...(commands.length > 0 ? (["divider"] as const) : []),
    ...commands.map(({ name, label, icon, run }) => ({ icon, label, hint: `/${name}`, run })),
  ];
  return (
    <>
      <IconButton
        className={styles.more}
        name="plus"
        label="更多"
        size={32}
        iconSize={18}
        side="top"
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onPointerDownCapture={() => {
          pressed.current = menu !== undefined;
        }}
        onClick={open}
      />
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          onFiles([...(currentTarget.files ?? [])]);
          currentTarget.value = "";
        }}
      />
      {menu && <PopMenu at={menu} side="top" items={items} label="更多" onClose={() => setMenu(undefined)} />}
    </>
  );
}

/** So long whoever presses a button may still mean what it did before. */
const settling = 400;

/** Sends a message, or stops its answer. Who presses just as the answer ends sends nothing half written. */
export function RoundButton({ onClick, ...props }: IconButtonProps) {
  const { name } = props;
  const stoppedTill = useRef(Number.NEGATIVE_INFINITY);
  useLayoutEffect(() => {
    if (name !== "stop") return;
    return () => {
      stoppedTill.current = performance.now();
    };
  }, [name]);
  return (
    <IconButton
      className={styles.round}
      size={32}
      side="top"
      {...props}
      onClick={(event) => {
        const early = event.detail > 0 && event.timeStamp - stoppedTill.current < settling;
        if (!early) onClick?.(event);
      }}
    />
  );
}
