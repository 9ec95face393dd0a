/*
 * Shows one file in a dialog over the chat, with its actions on top, its content in the middle
 * and, if the Bot can be asked, a field below. Preview only decides when to start afresh; OpenFile
 * holds the state for one source. The body that useFile delivers leads either to a message, to
 * Shown, or to sheets, of which the chosen one goes through useWhole before it is drawn.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { string } from "../../../shared/read.ts";
import type { Look } from "../../app/model/looks.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { useCovered } from "../kit/covered.ts";
import { composing, systemKeys } from "../kit/keyboard.ts";
import { useFocusBack, useLayer } from "../kit/layers.ts";
import { Tabs } from "../kit/Tabs.tsx";
import { useWords } from "../kit/words.ts";
import { toneStyle } from "../message/tone.ts";
import { AskBar } from "./AskBar.tsx";
import styles from "./Preview.module.css";
import { Shown } from "./Shown.tsx";
import { useFile } from "./useFile.ts";
import { useWhole } from "./useWhole.ts";

interface PreviewProps {
  source: PreviewSource;
  /** Of the chat's Bot or room. */
  look: Look;
  /** Where the file belongs: what one began to ask about it is there when one comes back. */
  scope?: string;
  onClose(): void;
  /**
   * Without it there is no field, and the dialog itself takes the focus.
   */
  ask?(text: string): void;
  /** What the Bot says to it. */
  answer?: ReactNode;
  /** What the Bot needs from the person meanwhile. */
  waiting?: ReactNode;
}

/** One file over the chat. Another source starts afresh. */
export function Preview(props: PreviewProps) {
  const [shown, setShown] = useState({ source: props.source, serial: 0 });
  // Setting state while rendering makes React render again before it goes on to the children. The
  // new serial is a new key, so OpenFile is mounted anew and its sheet and effects start over.
  // Sources are compared by identity: an equal but newly made object starts afresh too, so callers
  // must keep theirs stable.
  if (shown.source !== props.source) setShown({ source: props.source, serial: shown.serial + 1 });
  return <OpenFile key={shown.serial} {...props} />;
}

/** The chat, and the pane that lies over it where the window is small, from which the file may have been opened. */
function behind(file: Element): Element[] {
  const panes = [...(file.closest("[data-panes]")?.children ?? [])];
  const over = panes.filter((pane) => /absolute|fixed/.test(getComputedStyle(pane).position));
  // Whatever contains the file is left out, the file itself included, since covering a parent
  // would cover the file with it.
  return [...file.parentElement!.children, ...over].filter(
    (one) => !one.contains(file) && !one.matches("[data-list]"),
  );
}

function OpenFile({ source, look, scope = "", onClose, ask, answer, waiting }: PreviewProps) {
  const { name, label = name } = source;
  const file = useFile(source);
  const { body, problem, canLook, looking, quickLook, save, reveal } = file;
  const [sheet, setSheet] = useState(0);
  // Kept under scope and label, so two files with the same label in one scope share their words.
  const [question, setQuestion] = useWords(`about ${scope} ${label}`, "", string);
  const root = useRef<HTMLElement>(null);
  const takes = useLayer("file");
  useFocusBack();
  useCovered(() => behind(root.current!));

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a source
  useEffect(() => {
    // With a field, AskBar takes the focus. Otherwise the section does, which its tabIndex of -1
    // allows.
    if (!ask) root.current?.focus({ preventScroll: true });
  }, []);

  const onKey = useRef<(event: KeyboardEvent) => void>(() => {});
  // Replaced at each render, so that the listener, added only once, still meets the current
  // onClose, canLook and quickLook.
  onKey.current = (event) => {
    // The order matters: takes is asked only about an Escape that doesn't belong to an input
    // method. If it declines, the key falls through to the return below and keeps its usual
    // effect.
    if (event.key === "Escape" && !composing(event) && takes({ reason: "escape-key", event })) onClose();
    else if (event.metaKey && event.key.toLowerCase() === "y" && canLook) void quickLook();
    else return;
    event.preventDefault();
  };
  useEffect(() => {
    const hear = (event: KeyboardEvent) => onKey.current(event);
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, []);

  // While there is a problem, or another kind of body, the list is empty: no table, no row count
  // and no tabs.
  const sheets = !problem && body?.kind === "sheets" ? body.sheets : [];
  // The header counts one row less than the table has: 101 rows read 100, and an empty table reads
  // 0 rather than -1.
  const table = useWhole(sheets[sheet], file.giveUp);
  return (
    <section
      ref={root}
      className={styles.preview}
      style={toneStyle(look)}
      role="dialog"
      aria-label={name}
      tabIndex={-1}
    >
      <header className={styles.top} data-drag>
        <h1 title={label}>{name}</h1>
        {table && (
          <span className={styles.count} data-coming={table.expected !== undefined || undefined}>
            {table.cut && "只显示前 "}
            {Math.max(0, (table.expected ?? table.count) - 1)} 行
          </span>
        )}
        {reveal && <IconButton name="folderOut" label="在访达中显示" onClick={() => void reveal()} />}
        {canLook && (
          <IconButton
            name="eye"
            label="快速查看"
            hint={systemKeys("快速查看（⌘Y）")}
            disabled={looking}
            onClick={() => void quickLook()}
          />
        )}
        {save && (
          <IconButton name="download" label="存下来" disabled={file.saving} onClick={() => void save()} />
        )}
        <IconButton name="close" label="关闭" onClick={onClose} />
      </header>
      {file.undone && (
        <p className={styles.undone} role="alert">
          {file.undone}
        </p>
      )}
      {problem || !body ? (
        <p className={styles.said} role={problem ? "alert" : "status"}>
          {problem || "正在打开…"}
        </p>
      ) : (
        <Shown body={body} name={name} table={table}>
          这种文件在这里看不了。
          {canLook && (
            <Button disabled={looking} onClick={() => void quickLook()}>
              {looking ? "正在打开…" : systemKeys("用快速查看打开（⌘Y）")}
            </Button>
          )}
        </Shown>
      )}
      {sheets.length > 1 && (
        <Tabs<number>
          className={styles.tabs}
          label="工作表"
          tabs={sheets.map(({ name }, id) => ({ id, label: name }))}
          chosen={sheet}
          onChoose={setSheet}
        />
      )}
      {waiting}
      {ask && (
        <div className={styles.ask}>
          <AskBar
            placeholder={`关于「${label}」的消息`}
            answer={answer}
            value={question}
            onChange={setQuestion}
            onSubmit={ask}
          />
        </div>
      )}
    </section>
  );
}
