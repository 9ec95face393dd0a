import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { IconButton } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Tabs } from "../kit/Tabs.tsx";
import styles from "./PanelFrame.module.css";

interface PanelFrameProps<T extends string> {
  name: string;
  face: ReactNode;
  /** Absent for who may not change it. */
  onRename?(name: string): void;
  tabs: readonly { id: T; label: string }[];
  tab: T;
  onTab(tab: T): void;
  problem: string;
  onClose(): void;
  children: ReactNode;
}

/** Whose details these are, and their pages. */
export function PanelFrame<T extends string>(props: PanelFrameProps<T>) {
  const { name, face, onRename, tabs, tab, onTab, problem, onClose, children } = props;
  return (
    <aside className={styles.panel} aria-label={`${name} 的资料`}>
      <header>
        <IconButton name="close" label="关闭" onClick={onClose} />
      </header>
      {face}
      <Name name={name} onRename={onRename} />
      <Tabs className={styles.tabs} label={`${name} 的资料`} tabs={tabs} chosen={tab} onChoose={onTab} />
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      {children}
    </aside>
  );
}

function Name({ name, onRename }: { name: string; onRename?(name: string): void }) {
  const [renaming, setRenaming] = useState(false);
  /** Nothing as long as nobody has written: another device may have named it since the press. */
  const [text, setText] = useState<string>();
  const end = () => {
    setRenaming(false);
    setText(undefined);
  };
  const commit = () => {
    const next = text?.trim();
    end();
    if (next && next !== name) onRename?.(next);
  };
  const latest = useRef(commit);
  useLayoutEffect(() => {
    latest.current = commit;
  });
  // A key or a link that leads to another chat takes the field away before that is left.
  useEffect(() => () => latest.current(), []);
  if (!renaming)
    return (
      <button
        type="button"
        className={styles.name}
        title={onRename && "点一下改名"}
        disabled={!onRename}
        onClick={() => setRenaming(true)}
      >
        {name}
      </button>
    );
  return (
    <Field
      className={styles.rename}
      autoFocus
      aria-label="名字"
      maxLength={40}
      value={text ?? name}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onChange={({ target }) => setText(target.value)}
      onEnter={commit}
      onBlur={commit}
      onEscape={end}
    />
  );
}
