/*
 * Draws a Markdown table from its text, which may still be growing, with tools to copy it, open it
 * in full and scroll it sideways. The text is cut into rows whose arrays are reused, and the
 * column marks are counted from them sparingly. The tools are made only when the pointer or focus
 * first reaches the card; from then on they stay mounted. They read the drawn table through the
 * card's ref, so they depend on the card being in the document before them.
 */
import {
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { flushSync } from "react-dom";
import { Icon } from "../kit/Icon.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { usePage } from "../kit/page.ts";
import { headroom } from "./headroom.ts";
import { LazyToolbar } from "./LazyToolbar.tsx";
import { noReferences, type References } from "./markdown/blocks.ts";
import { useCopied } from "./markdown/CopyButton.tsx";
import { alignsOf } from "./markdown/cells.ts";
import { Table } from "./markdown/Table.tsx";
import { withNumbers } from "./markdown/targets.ts";
import { useRing } from "./ring.ts";
import { columnMarks, csvOf, headOf, tableCells } from "./segments.ts";
import styles from "./TableCard.module.css";
import { copyTable, tableHtml } from "./table-copy.ts";

/** The same rows stay the same while a table grows. */
function useRows(text: string): string[][] {
  // The rows of the last parse, by their joined cells.
  const before = useRef(new Map<string, string[]>());
  return useMemo(() => {
    // A row with the same cells gets its earlier array back, so when the last row grows only that
    // one is new to whoever compares by identity. Equal rows can come to share one array, so
    // nobody may write into a row.
    const rows = tableCells(text).map((row) => before.current.get(row.join("|")) ?? row);
    // Built anew from the present rows, so the half-written states of a growing row do not pile
    // up.
    before.current = new Map(rows.map((row) => [row.join("|"), row]));
    return rows;
  }, [text]);
}

const restsMs = 300;

/** The columns' marks, counted when a row is complete, and once more when the table has come to rest. */
function useMarks(rows: string[][]): string[] {
  // The rows that last stayed unchanged for `restsMs`. It starts with the first rows, so a table
  // that is complete from the start counts as rested at once.
  const [rested, rest] = useState(rows);
  useEffect(() => {
    // `rows` must keep its identity between renders, as `useRows` sees to; a new array each time
    // would restart the timer without end.
    if (rested === rows) return;
    const timer = setTimeout(() => rest(rows), restsMs);
    return () => clearTimeout(timer);
  }, [rows, rested]);
  // When a fourth row begins, the length changes and the marks are counted. Further words in it
  // change neither dependency. After 300 ms of quiet this turns true, and the marks are counted
  // again with the full row.
  const latest = rested === rows;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a word more of a growing table changes little
  return useMemo(() => columnMarks(rows), [rows.length, latest]);
}

const toolsName = "表格的操作";

interface TableCardProps {
  text: string;
  /** What the message around it defines. */
  references?: References;
}

/** A table by itself, with what people do with one. */
export function TableCard({ text, references = noReferences }: TableCardProps) {
  const rows = useRows(text);
  // The second line holds the alignments; while only the head has come there is none, hence the
  // empty string.
  const aligns = alignsOf(text.split("\n", 2)[1] ?? "");
  const marks = useMarks(rows);
  const card = useRef<HTMLDivElement>(null);
  const [met, setMet] = useState(false);
  return (
    <figure
      ref={card}
      className={styles.card}
      onPointerOver={() => setMet(true)}
      onFocus={() => setMet(true)}
    >
      <Table aligns={aligns} rows={rows} references={references} marks={marks} />
      {met ? (
        <Controls card={card} text={text} rows={rows} notes={references.notes} />
      ) : (
        <LazyToolbar
          label={toolsName}
          open={(place) => {
            // The tools must be in the document before the query on the next line, which looks for
            // their first button to hand over; an ordinary state update would come too late.
            flushSync(() => setMet(true));
            return place.querySelector(`.${styles.tools} button`);
          }}
        />
      )}
    </figure>
  );
}

const manyRows = 8;
/** So the tools cover no words of the head. */
const raised = 15;

/**
 * Both assertions hold only once the card is mounted with its table drawn, so call it from what is
 * made after that, as `Controls` is.
 */
const scrollBox = (card: RefObject<HTMLElement | null>) =>
  card.current!.querySelector<HTMLElement>("[data-table]")!;

/** At which sides the table goes on beyond the edges of its place, as `fadeEdges` keeps it. */
function useMore(card: RefObject<HTMLElement | null>): string {
  // Kept the same between renders, as `useSyncExternalStore` subscribes anew whenever it gets
  // another function.
  const watch = useCallback(
    (changed: () => void) => {
      const observer = new MutationObserver(changed);
      observer.observe(scrollBox(card), { attributeFilter: ["data-more"] });
      return () => observer.disconnect();
    },
    [card],
  );
  // The snapshot is a string and so compared by value; a missing attribute reads as "", which
  // means no side.
  return useSyncExternalStore(watch, () => scrollBox(card).dataset.more ?? "");
}

interface ControlsProps {
  card: RefObject<HTMLElement | null>;
  text: string;
  rows: string[][];
  notes: References["notes"];
}

/** What shows while the pointer or the focus is on the card. */
function Controls({ card, text, rows: written, notes }: ControlsProps) {
  // CSV, the preview and the plain copy take these cells, while copying as Markdown takes the
  // untouched `text`.
  const rows = written.map((row) => row.map((cell) => withNumbers(cell, notes)));
  const more = useMore(card);
  // Measured once, when the tools are made, and not again on later renders.
  const [rise] = useState(() => headroom(card.current!, raised));
  const [menu, setMenu] = useState<Point>();
  const [ringed, focus] = useRing();
  const [copied, mark] = useCopied();
  const { preview } = usePage();
  const names = headOf(rows);
  // Full view is offered when the table runs past an edge or has at least nine rows, and only
  // where the page has a `preview`.
  const whole = more || rows.length > manyRows;

  const html = () => tableHtml(card.current!.querySelector("table")!);
  // `mark` runs only on success; a refused clipboard is passed over and the icon stays as it was.
  const copyBoth = () => copyTable(html(), rows).then(mark, () => {});
  const copyText = (words: string) => navigator.clipboard.writeText(words).then(mark, () => {});
  // The preview gets plain cells: `**sum**` becomes `sum`, and the backticks around code go too.
  const open = () =>
    preview?.({
      name: names ? `表格：${names}` : "表格",
      rows: rows.map((row) =>
        row.map((cell) => cell.replace(/\*\*(.+?)\*\*/g, "$1").replace(/`(.+?)`/g, "$1")),
      ),
    });

  return (
    <>
      {more.includes("left") && <Nudge card={card} way="left" />}
      {more.includes("right") && <Nudge card={card} way="right" />}
      <div
        className={styles.tools}
        role="toolbar"
        aria-label={toolsName}
        style={{ top: -rise }}
        data-open={menu || ringed ? "" : undefined}
        {...focus}
      >
        {whole && preview && (
          <Tool label={names ? `全屏打开表格：${names}` : "全屏打开表格"} title="全屏打开" onClick={open}>
            <Icon name="expand" size={14} />
          </Tool>
        )}
        <Tool label={copied ? "已复制" : "复制表格"} onClick={copyBoth}>
          <Icon name={copied ? "check" : "copy"} size={14} />
        </Tool>
        <Tool
          label="复制方式"
          onClick={({ currentTarget }) => {
            // The menu hangs from the button's lower right corner and is aligned by its end.
            const { right, bottom } = currentTarget.getBoundingClientRect();
            setMenu({ x: right, y: bottom });
          }}
        >
          <Icon name="down" size={12} />
        </Tool>
      </div>
      {menu && (
        <PopMenu
          at={menu}
          align="end"
          label="复制方式"
          items={[
            { label: "复制（能直接贴进表格软件）", run: copyBoth },
            { label: "复制为 Markdown", run: () => copyText(text) },
            { label: "复制为 CSV", run: () => copyText(csvOf(rows)) },
            { label: "复制为 HTML", run: () => copyText(html()) },
          ]}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}

interface NudgeProps {
  card: RefObject<HTMLElement | null>;
  way: "left" | "right";
}

/** Brings more of the table from beyond that edge. */
function Nudge({ card, way }: NudgeProps) {
  const left = way === "left";
  const nudge = () => {
    const box = scrollBox(card);
    // Seven tenths of the visible width, so some columns stay in sight as a guide: 600 px moves by
    // 420. A box of 200 px would give 140 and moves by 160 instead.
    const step = Math.max(160, box.clientWidth * 0.7);
    box.scrollBy({ left: left ? -step : step });
  };
  return (
    <div className={styles.edge} data-way={way}>
      <button
        type="button"
        className={styles.nudge}
        tabIndex={-1}
        aria-label={left ? "往左看" : "往右看"}
        onClick={nudge}
      >
        <Icon name={left ? "back" : "chevron"} size={14} />
      </button>
    </div>
  );
}

interface ToolProps {
  label: string;
  title?: string;
  onClick(event: MouseEvent): void;
  children: ReactNode;
}

/**
 * `rest` carries the click handler and the children; without a `title` the tooltip repeats the
 * label.
 */
const Tool = ({ label, title = label, ...rest }: ToolProps) => (
  <button type="button" aria-label={label} title={title} {...rest} />
);
